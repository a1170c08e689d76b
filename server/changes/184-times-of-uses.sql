-- What was used before its time was noted. Only the last day is ever asked for, and a row that is written here is locked
-- until all of them are.
update resource_uses set used_at = day::timestamp at time zone 'Asia/Singapore'
where used_at = '-infinity' and day >= (now() at time zone 'Asia/Singapore')::date - 1;
