-- The number whose code somebody has entered last. That of his account can be changed without one.
alter table people add column proved_phone text;
update people set proved_phone = phone
 where exists (select from codes where codes.phone = people.phone and used_at is not null);
