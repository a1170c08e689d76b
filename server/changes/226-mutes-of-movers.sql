-- Who is muted stays so, for whoever has muted them, when one of the two moves to another region. Whoever reads players for
-- long, as a backup does, is not waited for with the table locked: everybody else would wait as well.
do $$
begin
  loop
    begin
      set local lock_timeout = '200ms';
      lock table players, chat_mutes in access exclusive mode;
      exit;
    exception when lock_not_available or deadlock_detected then
      perform pg_sleep(0.2);
    end;
  end loop;
end
$$;
alter table chat_mutes drop constraint chat_mutes_muted_id_fkey;
drop index chat_mutes_muted;
