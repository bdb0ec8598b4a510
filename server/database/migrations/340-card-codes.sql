-- What ID cards say. The records, which every device holds, keep the first letters and a digest.
create table employee_cards (
  business_id bigint not null,
  employee_id bigint not null,
  code text not null,
  primary key (business_id, employee_id)
);

insert into employee_cards
select business_id, id, btrim(data->>'qr_code') from employees
 where btrim(data->>'qr_code') ~ '^&[A-Za-z0-9]{19}$';

with sent as (
  select card.business_id, card.employee_id as id, card.code,
         counter.last_no + row_number() over (partition by card.business_id order by card.employee_id) as change_no,
         greatest(now()::timestamptz(3), counter.last_time + interval '1 ms') as changed_at
    from employee_cards card
    join change_counters counter on counter.business_id = card.business_id
), counted as (
  update change_counters counter set last_no = newest.no, last_time = newest.time
    from (select business_id, max(change_no) as no, max(changed_at) as time from sent group by business_id) newest
   where counter.business_id = newest.business_id
)
update employees set change_no = sent.change_no, changed_at = sent.changed_at, updated_at = sent.changed_at,
       data = data || jsonb_build_object('qr_code', left(sent.code, 4),
                                         'qr_code_hash', encode(sha256(convert_to(sent.code, 'UTF8')), 'hex'))
  from sent
 where employees.business_id = sent.business_id and employees.id = sent.id;
