-- Who a notification speaks of may have their account in another region, or move there.
alter table notifications drop constraint notifications_other_id_fkey;
