-- Which AI provider a branch uses, and its keys, encrypted. No record: nothing of it may travel to a device.
create table ai_settings (
  business_id bigint not null,
  branch_id bigint not null,
  settings jsonb not null,
  primary key (business_id, branch_id)
);
