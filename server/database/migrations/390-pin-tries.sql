-- They are counted as all other misses are.
drop table pin_tries;
