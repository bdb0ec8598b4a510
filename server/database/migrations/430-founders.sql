-- An owner makes accounts for his staff without a code by SMS. Whoever founded the business answers for them.
alter table people add column founder_id bigint;

create temporary table founders on commit drop as
  select business_id, (data->>'created_by')::bigint as id from businesses where id = business_id;
update people set founder_id = founder.id
  from founders join people founder on founder.id = founders.id and founder.platform_owner_email is null
 where people.home_business_id = founders.business_id and people.id <> founder.id;
