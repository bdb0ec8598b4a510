alter table visits add column ip text;

-- What waits on a device, by its last report. It outlives the visit, and goes when the device reports an empty outbox,
-- whoever is signed in there by then.
create table device_outboxes (
  business_id bigint not null,
  person_id bigint not null references people on delete cascade,
  device_id text not null,
  branch_id bigint,
  visit_id bigint not null,
  device text not null,
  outbox_pending integer not null,
  outbox_error integer not null,
  outbox_preview jsonb not null,
  reported_at timestamptz(3) not null default now(),
  primary key (business_id, device_id)
);
alter table device_reports drop column outbox_pending, drop column outbox_error, drop column outbox_preview;

-- What support wants done with one of those changes, until the device has been told.
create table outbox_actions (
  business_id bigint not null,
  device_id text not null,
  outbox_id text not null,
  target jsonb not null,
  action text not null,
  asked_at timestamptz not null default now(),
  primary key (business_id, device_id, outbox_id),
  foreign key (business_id, device_id) references device_outboxes on delete cascade
);

-- A process takes its row away when it ends in order. One that is left behind tells of a crash.
create table server_processes (
  id uuid primary key,
  host text not null,
  pid integer not null,
  seen_at timestamptz not null default now()
);

create table registration_reads (
  reader_id bigint not null references people on delete cascade,
  person_id bigint not null references people on delete cascade,
  primary key (reader_id, person_id)
);

-- The value with every field masked whose name ends as `names` says, at any depth, and every text that holds such JSON.
create function without_secrets(whole jsonb, names text) returns jsonb language plpgsql immutable strict as $$
begin
  if whole::text !~ (names || '\\*"\s*:') then return whole; end if;
  return case jsonb_typeof(whole)
    when 'object' then (
      select jsonb_object_agg(key, case when key ~ (names || '$') and value <> 'null' then '"•••"'
                                        else without_secrets(value, names) end)
        from jsonb_each(whole))
    when 'array' then (
      select jsonb_agg(without_secrets(item, names) order by place)
        from jsonb_array_elements(whole) with ordinality as items (item, place))
    else '"•••"' end;
end $$;
