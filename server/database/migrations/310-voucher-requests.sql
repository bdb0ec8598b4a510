-- What has generated a voucher: sent again after a lost answer, it generates none.
alter table gift_vouchers add column request_id text;
