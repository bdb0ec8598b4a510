-- The online shop of a business. Its row is locked by whoever takes the next order number.
create table shopfronts (
  business_id bigint primary key,
  is_open boolean not null default false,
  slug text constraint shopfronts_slug unique,
  custom_domain text constraint shopfronts_domain unique,
  details jsonb not null default '{}',
  last_order_number integer not null default 0
);

create table shop_orders (
  business_id bigint not null,
  id bigint generated always as identity,
  order_number integer not null,
  -- The sender's own name for it, by which an order that is sent twice is known.
  order_key text,
  order_source text not null,
  status text not null default 'pending',
  shopper_id bigint,
  -- Customer, items and sums as they were agreed.
  agreed jsonb not null,
  -- The bills that confirming made: id and sale_number of each.
  bills jsonb not null default '[]',
  created_at timestamptz(3) not null default now(),
  primary key (business_id, id),
  unique (business_id, order_key)
);
create index on shop_orders (business_id, status, id);
create index on shop_orders (business_id, shopper_id, id) where shopper_id is not null;

create table shoppers (
  business_id bigint not null,
  id bigint generated always as identity,
  name text not null,
  phone text,
  -- With the country's code, however the number was typed.
  phone_digits text,
  email text,
  address text,
  password_hash text not null,
  favourites bigint[] not null default '{}',
  cart jsonb not null default '[]',
  primary key (business_id, id),
  constraint shoppers_phone unique (business_id, phone_digits),
  constraint shoppers_email unique (business_id, email)
);

create table shopper_sessions (
  business_id bigint not null,
  token_hash text not null,
  shopper_id bigint not null,
  created_at timestamptz not null default now(),
  primary key (business_id, token_hash)
);

-- What shoppers see, in the order of the catalogue. The condition is `VISIBLE` of shopfront/catalogue.ts.
create index products_in_shop on products (business_id, lower(data->>'product_name'), id)
  where deleted_at is null and data->>'shopfront_published' in ('true', 't', '1')
    and coalesce(data->>'is_active', 'true') not in ('false', 'f', '0');
