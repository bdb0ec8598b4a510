-- AI applications register themselves. That gives them nothing until a person allows it.
create table ai_clients (
  id text primary key,
  name text not null,
  redirect_uris text[] not null,
  created_at timestamptz not null default now()
);

-- What waits for a person's decision.
create table ai_requests (
  digest bytea primary key,
  client_id text not null references ai_clients on delete cascade,
  redirect_uri text not null,
  state text,
  code_challenge text not null,
  expires_at timestamptz not null default now() + interval '10 minutes'
);

-- What a person has allowed. It has a session of its own, and so ends when all his sessions do.
create table ai_grants (
  business_id bigint not null,
  branch_id bigint not null,
  id bigint generated always as identity primary key,
  session_digest bytea not null,
  client_id text not null references ai_clients on delete cascade,
  permissions jsonb not null,
  redirect_uri text not null,
  code_challenge text not null,
  code_digest bytea not null unique,
  -- Null once the code was presented.
  code_expires_at timestamptz default now() + interval '10 minutes',
  access_digest bytea unique,
  access_expires_at timestamptz,
  refresh_digest bytea unique,
  refresh_expires_at timestamptz
);

create table ai_photo_links (
  business_id bigint not null,
  branch_id bigint not null,
  digest bytea primary key,
  person_id bigint not null,
  product_id bigint not null,
  expires_at timestamptz not null default now() + interval '10 minutes'
);
