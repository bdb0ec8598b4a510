-- The phone that sends a branch's text messages. One that was disconnected stays, for the sake of its messages.
create table sms_phones (
  business_id bigint not null,
  branch_id bigint not null,
  id bigint generated always as identity primary key,
  name text not null,
  sim text not null,
  token_digest bytea not null unique,
  enabled boolean not null default true,
  paused boolean not null default false,
  interval_seconds integer not null default 15,
  hourly_limit integer not null default 60,
  daily_limit integer not null default 300,
  -- Names the one socket that may take messages; null while there is none.
  line text,
  last_seen timestamptz,
  -- Automatic bills: since when, up to which change they are queued, and where their links lead.
  receipts_since timestamptz,
  receipts_change_no bigint,
  receipts_origin text
);
create unique index sms_phone_of_branch on sms_phones (business_id, branch_id) where enabled;

create table sms_pairings (
  business_id bigint not null,
  branch_id bigint not null,
  id bigint generated always as identity primary key,
  name text not null,
  code_digest bytea not null unique,
  expires_at timestamptz not null
);

create table sms_campaigns (
  business_id bigint not null,
  branch_id bigint not null,
  id bigint generated always as identity primary key,
  name text not null,
  status text not null default 'active'
);

create table sms_jobs (
  business_id bigint not null,
  branch_id bigint not null,
  id bigint generated always as identity primary key,
  phone_id bigint not null,
  campaign_id bigint,
  sale_id bigint,
  phone text not null,
  message text not null,
  status text not null default 'queued',
  error text,
  created_at timestamptz not null default now(),
  leased_at timestamptz,
  -- When the phone was allowed to send it. The limits count these.
  started_at timestamptz
);
create index sms_jobs_of_branch on sms_jobs (business_id, branch_id, id);
create index sms_jobs_of_bill on sms_jobs (business_id, sale_id) where sale_id is not null;
create index sms_jobs_open on sms_jobs (phone_id) where status in ('queued', 'leased', 'sending');
create index sms_jobs_started on sms_jobs (phone_id, started_at);

-- A request that comes again queues nothing. `made_id` is its message or its campaign.
create table sms_requests (
  business_id bigint not null,
  branch_id bigint not null,
  request_key text not null,
  made_id bigint not null,
  primary key (business_id, branch_id, request_key)
);
