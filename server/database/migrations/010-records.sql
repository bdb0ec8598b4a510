-- No id is ever given twice, also not to two businesses: devices know their rows by kind and id alone.
create sequence record_ids;

-- One row per business. Whoever writes its records locks this row first, so that numbers follow commits.
create table change_counters (
  business_id bigint primary key default nextval('record_ids'),
  last_no bigint not null default 0,
  last_time timestamptz(3) not null default 'epoch'
);

create table records (
  kind text not null,
  business_id bigint not null,
  id bigint not null default nextval('record_ids'),
  branch_id bigint,
  local_id text,
  created_at timestamptz(3) not null,
  updated_at timestamptz(3) not null,
  deleted_at timestamptz(3),
  created_no bigint not null,
  change_no bigint not null,
  changed_at timestamptz(3) not null,
  data jsonb not null,
  primary key (business_id, id, kind),
  -- A create that is sent again finds its record here, for ever.
  unique (business_id, local_id, kind)
) partition by list (kind);

-- The feed of changes.
create index on records (business_id, change_no);

create table businesses partition of records for values in ('businesses');
create table branches partition of records for values in ('branches');
create table users partition of records for values in ('users');
create table business_users partition of records for values in ('business_users');
create table user_permissions partition of records for values in ('user_permissions');

-- The businesses of a person, and his place in one.
create index business_users_user on business_users (((data->>'user_id')::bigint), business_id);
