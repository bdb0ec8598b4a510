-- Banks belong to the platform: every business chooses from the same list.
create table platform_banks (
  id bigint primary key default nextval('record_ids'),
  name text not null,
  country text not null default 'Sri Lanka',
  is_active boolean not null default true
);

-- Spelt as in common/banks: pickers join both lists by name.
insert into platform_banks (name) values
  ('Bank of Ceylon (BOC)'),
  ('People''s Bank'),
  ('Commercial Bank of Ceylon'),
  ('Sampath Bank'),
  ('Hatton National Bank (HNB)'),
  ('Seylan Bank'),
  ('DFCC Bank'),
  ('National Savings Bank (NSB)'),
  ('NDB Bank'),
  ('Nations Trust Bank (NTB)'),
  ('Union Bank of Colombo'),
  ('Pan Asia Banking Corporation'),
  ('Amana Bank'),
  ('Cargills Bank'),
  ('Standard Chartered Bank'),
  ('HSBC Sri Lanka'),
  ('Citibank N.A.'),
  ('Indian Bank'),
  ('State Bank of India'),
  ('Bank of China');
