-- The types of customers that a business has added, and the built-in ones that it has deleted.
create table customer_types (
  business_id bigint not null,
  key text not null,
  name text not null,
  deleted boolean not null default false,
  position bigint generated always as identity,
  primary key (business_id, key)
);

-- What stands on one customer's account. Most bills name nobody and are in none of these.
create index sales_customer on sales (business_id, (data->>'customer_id')) where data->>'customer_id' is not null;
create index sales_customer_phone on sales (business_id, right(regexp_replace(data->>'customer_phone', '\D', '', 'g'), 9))
  where data->>'customer_id' is null and data->>'customer_phone' is not null;
create index customer_payments_customer on customer_payments (business_id, (data->>'customer_id'));
create index transactions_customer on transactions (business_id, (data->>'customer_id'))
  where data->>'customer_id' is not null;
