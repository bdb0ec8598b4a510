-- All businesses of one founder together have so much room.
alter table stream_files add column founder_id bigint;
create index stream_files_founder on stream_files (founder_id);
-- Each AI app that nobody has used would be looked for in all of them when it goes.
create index ai_grants_client on ai_grants (client_id);
create index ai_requests_client on ai_requests (client_id);
