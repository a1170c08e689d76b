-- The day of a player begins at midnight where they are, so the time of each use is what counts. Those of before get
-- theirs by a later change: nobody can read the table until this one is kept.
alter table resource_uses add column used_at timestamptz not null default '-infinity';
alter table resource_uses alter column used_at set default now();
-- The version before goes by days in Singapore, and may still work beside this one.
alter table resource_uses alter column day set default (now() at time zone 'Asia/Singapore')::date;
drop index resource_uses_day;
