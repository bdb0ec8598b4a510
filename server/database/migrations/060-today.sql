-- The sales of a branch on one day.
create index sales_day on sales (business_id, branch_id, created_at);

-- Which versions of this server ran here since when.
create table releases (
  sequence bigint generated always as identity primary key,
  version text,
  source_hash text not null,
  deployed_at timestamptz(3) not null default now()
);
