-- The receipt form filled in the name, address and phone of the branch in which it was opened, and its first save put
-- them on the receipts of every branch. Taken out again, they are the business's name and each branch's own address.
-- Nobody had to type a branch's name there, so any other name is one that somebody wrote.
with filled as (
  select distinct on (template.business_id, template.id) template.business_id, template.id,
         template.data->'settings' || '{"business_name": ""}'
           || case when template.data->'settings'->>'business_address' = branch.data->>'address'
                   then '{"business_address": ""}'::jsonb else '{}' end
           || case when template.data->'settings'->>'business_phone' = branch.data->>'phone'
                   then '{"business_phone": ""}'::jsonb else '{}' end as settings
    from business_receipt_settings template
    join branches branch on branch.business_id = template.business_id
                        and btrim(branch.data->>'branch_name') = btrim(template.data->'settings'->>'business_name')
   where jsonb_typeof(template.data->'settings') = 'object' and template.deleted_at is null
   order by template.business_id, template.id, branch.id
), sent as (
  select filled.*, counter.last_no + row_number() over (partition by filled.business_id order by filled.id) as change_no,
         greatest(now()::timestamptz(3), counter.last_time + interval '1 ms') as changed_at
    from filled join change_counters counter on counter.business_id = filled.business_id
), counted as (
  update change_counters counter set last_no = newest.no, last_time = newest.time
    from (select business_id, max(change_no) as no, max(changed_at) as time from sent group by business_id) newest
   where counter.business_id = newest.business_id
)
update business_receipt_settings template
   set change_no = sent.change_no, changed_at = sent.changed_at, updated_at = sent.changed_at,
       data = jsonb_set(data, '{settings}', sent.settings)
  from sent
 where template.business_id = sent.business_id and template.id = sent.id;
