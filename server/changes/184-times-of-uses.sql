-- What was used before its time was noted. Only the last days are ever asked for.
update resource_uses set used_at = day::timestamp at time zone 'Asia/Singapore'
where used_at = '-infinity' and day > current_date - 4;
