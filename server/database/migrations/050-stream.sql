-- What devices fetch or hear in the next moments, from whichever server process. Nothing is lost with it: they ask again.

create unlogged table stream_files (
  id text not null,
  part integer not null,
  business_id bigint not null,
  branch_id bigint,
  expires_at timestamptz not null,
  bytes bytea not null,
  primary key (id, part)
);
create index on stream_files (expires_at);
-- They are compressed already.
alter table stream_files alter bytes set storage external;

-- The files of a first download, as they are announced to devices.
create unlogged table snapshot_stages (
  business_id bigint not null,
  branch_id bigint,
  epoch bigint not null,
  stage integer not null,
  announcement text not null,
  made_at timestamptz not null default now()
);
create index on snapshot_stages (business_id, epoch);

create unlogged table relays (
  id bigint generated always as identity primary key,
  made_at timestamptz not null default now(),
  relay text not null
);
