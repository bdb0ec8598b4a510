-- A code stays good when another one is asked for: whoever knows a number could otherwise spoil its owner's. Misses are
-- counted where those at passwords are.
alter table codes
  drop constraint codes_pkey,
  add primary key (hash),
  add column network text not null default '',
  drop column tries,
  drop column sends,
  drop column first_send_at;
create index on codes (purpose, phone, sent_at);
