-- Every till asks for the open registers of its branch whenever it comes to the front.
create index open_registers on cash_registers (business_id, branch_id)
  where data->>'status' = 'open' and deleted_at is null;
