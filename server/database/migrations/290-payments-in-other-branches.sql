-- What customers paid in other branches now goes to their own branch too: those payments are sent once more.
with sent as (
  select payment.business_id, payment.id,
         counter.last_no + row_number() over (partition by payment.business_id order by payment.id) as change_no,
         greatest(now()::timestamptz(3), counter.last_time + interval '1 ms') as changed_at
    from transactions payment
    join customers customer on customer.business_id = payment.business_id
                           and customer.id::text = payment.data->>'customer_id'
                           and customer.branch_id <> payment.branch_id
    join change_counters counter on counter.business_id = payment.business_id
), counted as (
  update change_counters counter set last_no = newest.no, last_time = newest.time
    from (select business_id, max(change_no) as no, max(changed_at) as time from sent group by business_id) newest
   where counter.business_id = newest.business_id
)
update transactions payment set change_no = sent.change_no, changed_at = sent.changed_at
  from sent
 where payment.business_id = sent.business_id and payment.id = sent.id;
