-- How strong players are. The rank that everybody sees stands in `players`, with `rating_val` 100 for each rank.
create table ratings (
  player_id text primary key references players on delete cascade,
  -- The scale that opponents are found by.
  rating double precision not null,
  deviation double precision not null,
  volatility double precision not null,
  wins integer not null default 0,
  losses integer not null default 0,
  -- Since the rank was last chosen.
  games_since_choice integer not null default 0,
  peak_val double precision not null,
  last_game_at timestamptz
);

-- Every change of a rank or of its points, newest last.
create table rating_changes (
  id text primary key,
  player_id text not null references players on delete cascade,
  -- GAME, INITIAL_SELECTION, MEMBER_RESELECTION, ADMIN_ADJUSTMENT
  kind text not null,
  occurred_at timestamptz not null default now(),
  rating_before double precision,
  rating_after double precision not null,
  -- Opponent, result and how the change came about.
  game jsonb
);
create index rating_changes_player on rating_changes (player_id, id desc);

-- Ranks that were chosen before there were points begin in the middle.
update players set rating_val = 50 + 100 * case
    when go_rank like '%k' then 30 - left(go_rank, -1)::integer
    else 29 + left(go_rank, -1)::integer
  end
  where go_rank is not null;
