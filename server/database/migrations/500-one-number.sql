-- The first account with the same mobile number, which answers for all of them.
alter table people add column first_id bigint;
create index people_proved_phone on people (proved_phone);
update people set first_id = first.id
  from (select proved_phone, min(id) as id from people group by proved_phone) first
 where first.proved_phone = people.proved_phone;
