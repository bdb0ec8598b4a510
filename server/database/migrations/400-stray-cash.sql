-- The change numbers that a business had reached on the last evening and on the one before: what came between them is a
-- day old on the next one, and is looked through once.
alter table daily_total_notices add column reached_no bigint, add column looked_no bigint;
