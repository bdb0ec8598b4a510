-- The address under which the server made this account the platform owner's, or took it over for him.
alter table people add column platform_owner_email text;
