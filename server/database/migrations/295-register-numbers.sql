-- Of every bill that was paid other than in cash the server asks whether its register is closed already.
create index register_numbers on cash_registers (business_id, lower(data->>'register_number'));
