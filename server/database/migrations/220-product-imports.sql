-- Suppliers' load lists that a business shares. Whoever changes anything of one locks its row here first.
create table import_files (
  business_id bigint not null,
  file_id text not null,
  -- The id under which it came the very first time.
  origin_id text not null,
  branch_id bigint not null,
  name text not null,
  rows_digest text not null,
  revision bigint not null default 1,
  -- Rates and mapping; the progress stands with the rows.
  settings jsonb not null,
  uploaded_at timestamptz(3) not null default now(),
  primary key (business_id, file_id),
  unique (business_id, origin_id)
);

-- A deleted list comes back under a new id, or the notes of its products would bring its history back with it.
create table import_files_deleted (
  business_id bigint not null,
  file_id text not null,
  origin_id text not null,
  primary key (business_id, file_id)
);

-- The workbook in pieces, its photos, and its sheets as JSON: no request for one of them reads the workbook again.
create table import_contents (
  business_id bigint not null,
  file_id text not null,
  kind text not null,
  name text not null,
  bytes bytea not null,
  primary key (business_id, file_id, kind, name),
  foreign key (business_id, file_id) references import_files on delete cascade
);

create table import_rows (
  business_id bigint not null,
  file_id text not null,
  row_id text not null,
  row_number bigint not null,
  -- The item as it was read, as JSON.
  item text not null,
  -- What the workbook itself said was imported.
  imported_before double precision not null,
  -- By the file's mapping.
  code text not null,
  code_order text collate "C" not null,
  name text not null,
  quantity double precision not null,
  progress jsonb,
  -- The sum of the receipts, and the file's revision when the last one came.
  imported double precision not null default 0,
  receipt_revision bigint not null default 0,
  remaining double precision generated always as (
    greatest(0, quantity - case when imported > 0 then imported else imported_before end)
  ) stored,
  removed boolean generated always as (coalesce(progress->'removed' = 'true', false)) stored,
  claim_token text,
  claimed_by bigint,
  claimed_until timestamptz,
  primary key (business_id, file_id, row_id),
  foreign key (business_id, file_id) references import_files on delete cascade
);
