-- How far the time in rooms is ahead of the database's clock. That one may be set while games run, and they mustn't notice.
alter table room_pulse add column lead_ms double precision not null default 0;

-- Running games tell it from before: a move starts the other clock, and is kept at once.
update room_pulse set lead_ms = coalesce((
  select max((state::jsonb -> 'running' ->> 'since')::bigint - extract(epoch from played_at) * 1000) from rooms
  where closed_at is null and host is null and played_at > beat_at - interval '10 minutes'
    and state::jsonb -> 'running' -> 'since' = state::jsonb -> 'moves' -> -1 -> 'at'), 0);
