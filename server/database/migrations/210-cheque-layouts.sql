-- Where the items of a cheque land on each bank's leaf. A deleted bank stays: saved accounts name it.
alter table platform_banks
  add column cheque_settings jsonb not null default '{}',
  add column cheque_image_url text,
  add column deleted_at timestamptz;

-- What one person lays over a bank's default, in whichever business he is.
create table own_cheque_layouts (
  person_id bigint not null references people on delete cascade,
  bank_id bigint not null references platform_banks,
  cheque_settings jsonb not null default '{}',
  cheque_image_url text,
  primary key (person_id, bank_id)
);
