-- The day of a player begins at midnight where they are, so the time of each use is what counts.
alter table resource_uses add column used_at timestamptz not null default now();
update resource_uses set used_at = day::timestamp at time zone 'Asia/Singapore';
-- The version before goes by days in Singapore, and may still work beside this one.
alter table resource_uses alter column day set default (now() at time zone 'Asia/Singapore')::date;
drop index resource_uses_day;
