-- Files for devices are deleted as fast as they are made, and the usual slow clearing leaves gigabytes of them on the disk.
alter table stream_files set (toast.autovacuum_vacuum_cost_delay = 0);
