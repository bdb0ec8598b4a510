-- Each network gets so many codes a day.
create index on codes (network, sent_at);
