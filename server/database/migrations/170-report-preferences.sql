-- How one person wants his reports, in whichever business he is.
create table report_preferences (
  person_id bigint primary key references people on delete cascade,
  preferences jsonb not null default '{}'
);
