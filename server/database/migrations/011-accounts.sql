-- People who can sign in. Each of their businesses holds a copy of these fields among its records (`users`).
create table people (
  id bigint primary key default nextval('record_ids'),
  username text not null,
  email text not null,
  full_name text,
  phone text,
  is_active boolean not null default true,
  -- The business that he made or that made his account; null until a newcomer has set up his own.
  home_business_id bigint,
  google_uid text unique,
  created_at timestamptz(3) not null default now()
);
create unique index people_username on people (lower(username));
create unique index people_email on people (lower(email));

create table passwords (
  person_id bigint primary key references people,
  hash text not null,
  misses integer not null default 0,
  first_miss_at timestamptz not null default 'epoch'
);

-- The scope of a session lives here and not in its token: set-up and changed rights take effect under the old token.
create table sessions (
  id bigint generated always as identity primary key,
  token_digest bytea not null unique,
  person_id bigint not null references people,
  business_id bigint,
  branch_id bigint,
  device_id text,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null,
  ended_at timestamptz
);
create index on sessions (person_id);

-- One-time codes by SMS. `sends` and `first_send_at` limit what one number receives in a day.
create table codes (
  purpose text not null,
  phone text not null,
  hash text not null,
  tries integer not null default 0,
  sent_at timestamptz not null default now(),
  used_at timestamptz,
  sends integer not null default 1,
  first_send_at timestamptz not null default now(),
  primary key (purpose, phone)
);

-- A person who may not sign in on one device of a business. Others still may.
create table device_blocks (
  business_id bigint not null,
  person_id bigint not null references people,
  device_id text not null,
  device_label text,
  blocked_by bigint not null references people,
  blocked_at timestamptz(3) not null default now(),
  primary key (business_id, person_id, device_id)
);
