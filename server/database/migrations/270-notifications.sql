-- The pair with which this server signs its push messages. Another pair makes every device subscribe anew.
create table push_keys (
  is_the_one boolean primary key default true check (is_the_one),
  public_key text not null,
  sealed_private_key text not null
);

-- A browser that takes push messages. It gets none once its session has ended.
create table push_subscriptions (
  endpoint text primary key,
  person_id bigint not null references people on delete cascade,
  session_id bigint not null references sessions on delete cascade,
  p256dh text not null,
  auth text not null
);
create index on push_subscriptions (person_id);
create index on push_subscriptions (session_id);

-- Only what a person has chosen himself, for all his businesses and devices.
create table notification_preferences (
  person_id bigint primary key references people on delete cascade,
  preferences jsonb not null
);

-- The last day whose totals went out: of several server processes, one sends them.
create table daily_total_notices (
  business_id bigint primary key,
  day date not null
);
