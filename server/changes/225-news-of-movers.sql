-- Who a notification speaks of may have their account in another region, or move there. Whoever reads players for long, as
-- a backup does, is not waited for with the table locked: everybody else would wait as well.
do $$
begin
  loop
    begin
      set local lock_timeout = '200ms';
      lock table players, notifications in access exclusive mode;
      exit;
    exception when lock_not_available or deadlock_detected then
      perform pg_sleep(0.2);
    end;
  end loop;
end
$$;
alter table notifications drop constraint notifications_other_id_fkey;
