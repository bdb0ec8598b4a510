-- Which close has booked a stretch of a register already.
create index transactions_by_stretch on transactions (business_id, (data->>'closed_stretch'))
  where data->>'closed_stretch' is not null;
