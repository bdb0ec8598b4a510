create table logs (
  id bigint generated always as identity primary key,
  created_at timestamptz not null default now(),
  level text not null,
  message text not null,
  logger_name text,
  endpoint text,
  method text,
  status_code int,
  request_id text not null,
  user_id bigint,
  username text,
  ip_address text,
  execution_time_ms double precision,
  user_agent text,
  extra_data json,
  stack_trace text
);

-- A device sends most entries twice, and callers may share one request id.
create unique index logs_once on logs (request_id, level, md5(message));
create index logs_by_time on logs (created_at);
create index logs_errors on logs (id) where level in ('ERROR', 'CRITICAL');
