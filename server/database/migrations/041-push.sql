-- Further local ids of a record: two tills made the same category, or the same opening stock arrived twice.
create table record_aliases (
  business_id bigint not null,
  kind text not null,
  local_id text not null,
  id bigint not null,
  primary key (business_id, kind, local_id)
);

-- Records that name another one which only its device knows yet. They get its id when it arrives.
create table waiting_references (
  business_id bigint not null,
  refers_to text not null,
  local_id text not null,
  kind text not null,
  id bigint not null,
  field text not null,
  primary key (business_id, refers_to, local_id, id, field)
);

-- Which device changed which field of a record last, and when, so that an old edit does not undo a newer one.
create table field_edits (
  business_id bigint not null,
  id bigint not null,
  edits jsonb not null,
  primary key (business_id, id)
);

create table item_codes (
  business_id bigint not null,
  branch_id bigint not null,
  last_code bigint not null,
  primary key (business_id, branch_id)
);

-- Answers to edits of many products at once, for a device that sends one again.
create table bulk_edits (
  business_id bigint not null,
  batch_id text not null,
  answer jsonb not null,
  done_at timestamptz not null default now(),
  primary key (business_id, batch_id)
);

create index sales_number on sales (business_id, lower(data->>'sale_number'));
create index sale_items_sale on sale_items (business_id, (data->>'sale_id'));
create index sale_payments_sale on sale_payments (business_id, (data->>'sale_id'));
create index refund_items_line on refund_items (business_id, (data->>'sale_item_id'));
create index exchange_tokens_token on exchange_tokens (business_id, lower(data->>'token_id'));
create index timecards_day on timecards (business_id, lower(data->>'work_date'));
create index stock_movements_product on stock_movements (business_id, (data->>'product_id'));
