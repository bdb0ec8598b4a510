-- The code in a display's link, which may hang on a screen for all to see: it lets one display in, and soon.
create unlogged table display_links (
  code_digest bytea primary key,
  business_id bigint not null,
  device_id text not null,
  made_at timestamptz not null default now()
);
