-- Addresses name a branch by its id alone.
create index on branches (id);
