-- Wrong PINs of each cashier. Four digits are soon guessed by whoever may try without end.
create table pin_tries (
  business_id bigint not null,
  employee_id bigint not null,
  misses integer not null default 1,
  first_miss_at timestamptz not null default now(),
  primary key (business_id, employee_id)
);
