-- Customers open a bill by its number alone, tills look for it within their business.
drop index sales_number;
create index sales_number on sales (lower(data->>'sale_number'), business_id);
