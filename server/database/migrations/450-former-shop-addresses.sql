-- The newest first. Printed codes still lead there, so no other shop may take them.
alter table shopfronts add column former_slugs text[] not null default '{}';
