-- An import asks for every batch whether its item codes are free.
create index products_item_code on products (business_id, lower(data->>'item_code'));
