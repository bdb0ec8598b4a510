-- Uploaded pictures. They lie here, so that every server process has them and a backup holds them.
create table pictures (
  business_id bigint not null,
  folder text not null,
  -- Of the bytes: a picture that is sent again, after a lost answer, keeps its address.
  digest bytea not null,
  -- Random: it is all that keeps a receipt or an identity card from strangers.
  name text not null,
  type text not null,
  bytes bytea not null,
  created_at timestamptz not null default now(),
  primary key (business_id, folder, digest)
);

-- They are compressed already.
alter table pictures alter column bytes set storage external;

create index pictures_name on pictures (name);
