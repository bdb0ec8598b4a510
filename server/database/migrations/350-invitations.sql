-- Branches that a business would share with somebody who works elsewhere. They count once that person has agreed.
create table invitations (
  business_id bigint not null,
  branch_id bigint not null,
  person_id bigint not null references people on delete cascade,
  role text not null,
  created_at timestamptz(3) not null default now(),
  primary key (business_id, branch_id, person_id)
);
create index on invitations (person_id);
