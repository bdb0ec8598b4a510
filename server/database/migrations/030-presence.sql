-- Who was online when, for seven days. A short break of the network does not end a visit.
create table visits (
  id bigint generated always as identity primary key,
  session_id bigint not null references sessions on delete cascade,
  business_id bigint,
  branch_id bigint,
  device_id text,
  device text not null,
  platform text not null,
  started_at timestamptz(3) not null default now(),
  last_seen_at timestamptz(3) not null default now(),
  ended_at timestamptz(3)
);
create index on visits (business_id, branch_id);
create index on visits (session_id);

-- What the device of a visit said about itself last. It says it again every half minute, so a crash may lose it.
create unlogged table device_reports (
  visit_id bigint primary key references visits on delete cascade,
  outbox_pending integer,
  outbox_error integer,
  outbox_preview jsonb not null,
  printers jsonb not null
);
