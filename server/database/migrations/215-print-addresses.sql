-- Whom a business sends parcels to: one book for all its branches.
create table print_addresses (
  business_id bigint not null,
  id bigint generated always as identity,
  shop_name text not null,
  street text not null,
  city text not null,
  phone text not null,
  deleted_at timestamptz,
  primary key (business_id, id)
);

-- Which boxes were labelled, so that the next delivery goes on counting from any device.
create table address_prints (
  business_id bigint not null,
  id bigint generated always as identity,
  shop_name text not null,
  -- The device's own text, by which a print that is sent twice is known.
  printed_at text not null,
  start_box integer not null,
  box_count integer not null,
  address_id bigint,
  phone text not null,
  primary key (business_id, shop_name, printed_at, start_box, box_count)
);
