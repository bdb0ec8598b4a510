-- The home page of a business's online shop: as its owner left it, and as shoppers see it.
create table shop_designs (
  business_id bigint primary key,
  draft jsonb not null,
  published jsonb,
  revision integer not null default 1,
  saved_at timestamptz(3) not null default now(),
  published_at timestamptz(3)
);
