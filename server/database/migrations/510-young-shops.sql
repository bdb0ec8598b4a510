-- The database expects one row of a business that it has not met when it last made its statistics, and reads all that it has
-- since sold in place of asking the right index: a new shop beside a large old one sold ever more slowly. Usually they are
-- made anew only once a tenth of a table has changed, which takes a large one years.
do $$
declare
  one regclass;
begin
  for one in
    select attrelid from pg_attribute join pg_class on pg_class.oid = attrelid
     where attname = 'business_id' and relkind = 'r' and relnamespace = current_schema()::regnamespace
  loop
    execute format(
      'alter table %s set (autovacuum_analyze_scale_factor = 0, autovacuum_analyze_threshold = 10000)', one);
  end loop;
end $$;
