-- A code is looked for within its business only, and every key of shop data begins with that.
drop index gift_vouchers_code;
create unique index gift_vouchers_code on gift_vouchers (business_id, replace(code, '-', ''));
