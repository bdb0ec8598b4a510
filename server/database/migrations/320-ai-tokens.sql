-- An application may renew its access from several requests at once: each answer holds keys of its own, and all of them
-- serve.
create table ai_tokens (
  grant_id bigint not null references ai_grants on delete cascade,
  access_digest bytea not null unique,
  access_expires_at timestamptz not null,
  refresh_digest bytea not null unique,
  refresh_expires_at timestamptz not null
);
create index on ai_tokens (grant_id);

insert into ai_tokens
select id, access_digest, access_expires_at, refresh_digest, refresh_expires_at
  from ai_grants where access_digest is not null;

alter table ai_grants drop column access_digest, drop column access_expires_at,
                      drop column refresh_digest, drop column refresh_expires_at;
