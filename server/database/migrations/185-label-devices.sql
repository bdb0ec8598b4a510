-- The label printers that people have connected in a branch.
create table label_devices (
  business_id bigint not null,
  branch_id bigint not null,
  person_id bigint not null,
  device_id text not null,
  device_name text not null,
  printer_name text not null,
  seen_at timestamptz not null default now(),
  primary key (business_id, branch_id, person_id, device_id)
);
