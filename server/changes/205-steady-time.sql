-- How far the time in rooms is ahead of the database's clock. That one may be set while games run, and they mustn't notice.
alter table room_pulse add column lead_ms double precision not null default 0;

-- Running games tell it from before: a move starts the other clock, and is kept at once. Something is due in each of them,
-- so they are found without reading all games: meanwhile no process can say that it is alive.
update room_pulse set lead_ms = coalesce((
  select max((state::jsonb -> 'running' ->> 'since')::bigint - extract(epoch from played_at) * 1000) from rooms
  where due_at is not null and host is null and played_at > beat_at - interval '10 minutes'
    and state::jsonb -> 'running' -> 'since' = state::jsonb -> 'moves' -> -1 -> 'at'), 0);
