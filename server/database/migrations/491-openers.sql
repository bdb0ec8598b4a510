-- Whoever else has set what he signs in with, and could still do so in his place.
alter table people add column opened_by bigint;
update people set opened_by = founder_id where proved_phone is null;
