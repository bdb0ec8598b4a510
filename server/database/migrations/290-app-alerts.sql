-- The Android app is no browser: its subscription has no keys, and it fetches what waits for it here.
alter table push_subscriptions alter column p256dh drop not null, alter column auth drop not null;

create table app_alerts (
  id bigint generated always as identity primary key,
  endpoint text not null references push_subscriptions on delete cascade,
  notice jsonb not null,
  created_at timestamptz not null default now()
);
create index on app_alerts (endpoint, id);
