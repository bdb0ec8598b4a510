-- Gift vouchers are no shop records: devices only read them, and never through the stream. They are written under the
-- business's lock all the same, so `updated_at` follows the commits and devices can page by it.
create table gift_voucher_batches (
  business_id bigint not null,
  id bigint not null default nextval('record_ids'),
  name text,
  face_value numeric not null,
  expiry_date text,
  primary key (business_id, id)
);

create table gift_vouchers (
  business_id bigint not null,
  id bigint not null default nextval('record_ids'),
  serial_no bigint not null,
  code text not null,
  batch_id bigint,
  initial_value numeric not null,
  balance numeric not null default 0 check (balance >= 0),
  movement_sum numeric not null default 0,
  booked_sales jsonb not null default '[]',
  status text not null default 'unsold',
  expiry_date text,
  discount_percent numeric not null,
  customer_name text,
  note text,
  issued_at timestamptz(3) not null,
  sold_at timestamptz(3),
  sold_amount numeric,
  sold_sale_id bigint,
  printed_at timestamptz(3),
  updated_at timestamptz(3) not null,
  primary key (business_id, id),
  unique (business_id, serial_no)
);

create unique index gift_vouchers_code on gift_vouchers (replace(code, '-', ''));
create index gift_vouchers_changes on gift_vouchers (business_id, updated_at, id);
create index gift_vouchers_batch on gift_vouchers (business_id, batch_id);

create table gift_voucher_movements (
  business_id bigint not null,
  voucher_id bigint not null,
  id bigint generated always as identity,
  type text not null,
  amount numeric not null,
  balance_after numeric not null,
  bill_number text,
  note text,
  -- Of an adjustment: sent again after a lost answer, it is not made twice.
  request_id text,
  created_by bigint,
  created_at timestamptz(3) not null,
  primary key (business_id, voucher_id, id)
);
