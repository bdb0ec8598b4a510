-- What closes have booked of a register: each evening asks for it, for every close of the day.
create index transactions_of_register on transactions (business_id, lower(data->>'register_number'))
  where data->>'closed_stretch' is not null;
