-- The statistics know the businesses that had most rows when they were made. Of any other the database expects one row,
-- and reads all that it has since sold in place of asking the right index: a new shop beside a large old one sold ever
-- more slowly. Without them each business counts as one of 200.
do $$
declare
  tables regclass[] := array(
    select attrelid from pg_attribute join pg_class on pg_class.oid = attrelid
     where attname = 'business_id' and relkind in ('r', 'p') and relnamespace = current_schema()::regnamespace);
  one regclass;
begin
  -- There a business lies among few others.
  if exists (select from pg_extension where extname = 'citus') then return; end if;
  foreach one in array tables loop
    execute format('alter table %s alter column business_id set statistics 0', one);
  end loop;
  begin
    delete from pg_statistic using pg_attribute
     where starelid = any(tables) and attrelid = starelid and attnum = staattnum and attname = 'business_id';
  exception when insufficient_privilege then
    -- Takes longer, and forgets them as well.
    foreach one in array tables loop
      if not (select relispartition from pg_class where oid = one) then
        execute format('alter table %s alter column business_id type bigint', one);
      end if;
    end loop;
  end;
end $$;
