-- The till shows the codes of its displays, so that staff see whether one is not theirs.
alter table display_sockets add column code text not null default '';
