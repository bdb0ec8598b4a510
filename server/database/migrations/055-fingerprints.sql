-- The line by which devices compare the record with their copy, written by the server (common/fingerprints.ts). Null:
-- it is not compared.
alter table records add column fingerprint text;
