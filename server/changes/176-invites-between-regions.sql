-- Who invited somebody may have their account in another region.
alter table invites drop constraint invites_inviter_id_fkey;
