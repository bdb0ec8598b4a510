-- The address that Google has proved to be his. That of his account may be another one since.
alter table people add column google_email text;
update people set google_email = lower(email) where google_uid is not null;
