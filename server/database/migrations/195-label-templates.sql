-- The label designs of a branch. No records: they may carry pictures, and only label screens ask for them.
create table label_templates (
  business_id bigint not null,
  branch_id bigint not null,
  id text not null,
  -- json, not jsonb: a design comes back with its fields in the order in which it was sent.
  design json not null,
  is_default boolean not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  primary key (business_id, branch_id, id)
);

create unique index label_templates_one_default on label_templates (business_id, branch_id) where is_default;
