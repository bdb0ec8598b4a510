-- The social accounts that a business has linked.
create table social_links (
  business_id bigint primary key,
  assets jsonb not null,
  -- Sealed.
  tokens text not null,
  connected_at timestamptz(3) not null default now()
);

-- A customer's message must have one business to go to.
create unique index social_links_phone on social_links ((assets->>'phone_number_id'));

-- A sign-in on its way. Without `reach` its key is the state that went out; with it, the token that came back.
create table social_sign_ins (
  key_hash bytea primary key,
  business_id bigint not null,
  person_id bigint not null,
  base_path text not null,
  -- Sealed: the accounts that the person may choose from, with their tokens.
  reach text,
  expires_at timestamptz not null default now() + interval '10 minutes'
);

-- What an outside catalog has taken of our products.
create table social_catalog_items (
  business_id bigint not null,
  catalog_id text not null,
  product_id bigint not null,
  item jsonb not null,
  -- The one that staff chose; else the product's first.
  photo text,
  primary key (business_id, catalog_id, product_id)
);

create table social_chats (
  business_id bigint not null,
  wa_id text not null,
  name text not null,
  last_at timestamptz(3) not null,
  unread integer not null,
  primary key (business_id, wa_id)
);

create table social_messages (
  business_id bigint not null,
  id bigint generated always as identity,
  outside_id text,
  wa_id text not null,
  direction text not null,
  body text not null,
  created_at timestamptz(3) not null,
  primary key (business_id, id),
  unique (business_id, outside_id)
);

create index on social_messages (business_id, wa_id, created_at, id);
