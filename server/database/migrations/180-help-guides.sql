-- The video of a help topic, the same for all businesses. It lies here, so that every server process has it.
create table help_guides (
  topic_id text primary key,
  title text not null,
  -- New with every upload, so that browsers may keep a video for ever.
  name text not null unique,
  type text not null,
  bytes bytea not null
);

-- Uncompressed, a part of it is read without the rest.
alter table help_guides alter column bytes set storage external;
