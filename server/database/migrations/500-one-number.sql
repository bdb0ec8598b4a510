-- The first account with the same mobile number, which answers for all of them.
alter table people add column first_id bigint;
create index people_proved_phone on people (proved_phone);
update people set first_id = (select min(id) from people same where same.proved_phone = people.proved_phone)
 where proved_phone is not null;
