-- The bill itself: any other one may bear its number.
alter table gift_voucher_movements add column sale_id bigint;
update gift_voucher_movements movement set sale_id = sales.id
  from gift_vouchers voucher, jsonb_array_elements_text(voucher.booked_sales) as booked, sales
 where voucher.business_id = movement.business_id and voucher.id = movement.voucher_id
   and sales.business_id = voucher.business_id and sales.local_id = booked
   and sales.data->>'sale_number' = movement.bill_number and movement.type in ('sale', 'redeem');
