-- Wrong passwords and codes of each network or session, so that strangers close an account for themselves only. What
-- all of them tried together stands with the password or code.
create table misses (
  secret text not null,
  guesser text not null,
  misses integer not null default 1,
  first_miss_at timestamptz not null default now(),
  primary key (secret, guesser)
);
create index on misses (first_miss_at);

-- How much has ever been logged up to an entry. The table has a limit of bytes, since anybody may write to it.
alter table logs add column bytes_so_far bigint not null default 0;
update logs set bytes_so_far = counted.bytes
  from (select id, sum(pg_column_size(logs.*)) over (order by id) as bytes from logs) counted
 where counted.id = logs.id;

create function count_log_bytes() returns trigger language plpgsql as $$
begin
  new.bytes_so_far := coalesce((select bytes_so_far from logs order by id desc limit 1), 0)
    + octet_length(row_to_json(new)::text);
  return new;
end $$;
create trigger count_log_bytes before insert on logs for each row execute function count_log_bytes();
