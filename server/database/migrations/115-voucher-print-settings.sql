-- How the printed vouchers of a business look. No record: its pictures are too large to travel to every till.
create table voucher_print_settings (
  business_id bigint primary key,
  settings jsonb not null,
  updated_at timestamptz not null default now()
);
