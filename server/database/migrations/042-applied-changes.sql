-- The latest changes of the record, by what they said and when staff made them: one that is sent again does nothing.
alter table field_edits add column applied text[] not null default '{}';
