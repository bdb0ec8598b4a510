-- A customer display belongs to a till, which is a device of a business, whoever works at it.
create table display_tokens (
  token_digest bytea primary key,
  business_id bigint not null,
  device_id text not null,
  used_at timestamptz not null default now()
);
create index on display_tokens (business_id, device_id);

-- Displays that wait for a till. Anybody in the same network may learn `listed_id`, so it opens nothing.
create unlogged table waiting_displays (
  token_digest bytea primary key,
  listed_id text not null unique,
  network text not null,
  device_name text not null,
  is_assigned boolean not null default false,
  seen_at timestamptz not null default now()
);

-- Tills at which somebody has asked to be found.
create unlogged table discoverable_tills (
  business_id bigint not null,
  device_id text not null,
  listed_id text not null unique,
  network text not null,
  user_name text not null,
  device_name text not null,
  asked_at timestamptz not null default now(),
  primary key (business_id, device_id)
);

-- The latest carts of each till, on their way to the server process that holds its display.
create unlogged table display_carts (
  id bigint generated always as identity,
  business_id bigint not null,
  device_id text not null,
  is_paid boolean not null,
  message text not null,
  sent_at timestamptz not null default now(),
  primary key (business_id, device_id, id)
);

create unlogged table display_sockets (
  id uuid primary key,
  business_id bigint not null,
  device_id text not null,
  seen_at timestamptz not null default now()
);
create index on display_sockets (business_id, device_id);

create table display_settings (
  business_id bigint primary key,
  prefs jsonb not null default '{}'
);

create table display_media (
  id bigint generated always as identity primary key,
  business_id bigint not null,
  -- Random: it is all that keeps the file from strangers.
  file_name text not null unique,
  name text not null,
  mime text not null,
  size_bytes integer not null,
  role text not null,
  sort integer not null,
  play_start double precision not null default 0,
  play_end double precision not null default 0
);
create index on display_media (business_id);

-- In pieces, so that no server process ever holds a whole video.
create table display_media_pieces (
  media_id bigint not null references display_media on delete cascade,
  position integer not null,
  bytes bytea not null,
  primary key (media_id, position)
);
alter table display_media_pieces alter column bytes set storage external;
