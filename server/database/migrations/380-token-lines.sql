-- A bill that sells a voucher for returned goods is asked for the other bills on which their exchange token has paid.
create index sale_items_token on sale_items (business_id, (data->>'exchange_token_id'))
  where data->>'exchange_token_id' is not null;
