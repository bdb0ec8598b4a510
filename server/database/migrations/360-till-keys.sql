-- Displays that were paired before tills had keys. Each goes on with the first key that its till tells.
alter table display_tokens add column awaits_key boolean not null default false;
update display_tokens set awaits_key = true;
