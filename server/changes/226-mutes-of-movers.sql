-- Who is muted stays so, for whoever has muted them, when one of the two moves to another region.
alter table chat_mutes drop constraint chat_mutes_muted_id_fkey;
drop index chat_mutes_muted;
