-- An invitation holds only while whoever gave it may still do so. Of the open ones nobody knows who that was.
delete from invitations;
alter table invitations add column invited_by bigint not null references people on delete cascade;
