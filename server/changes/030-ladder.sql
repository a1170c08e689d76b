-- A group that a player has opened, with each problem in one orientation: {"slotNo": ordinal}.
create table ladder_sessions (
  id text primary key,
  player_id text not null references players on delete cascade,
  release_id text not null,
  group_no integer not null,
  ordinals jsonb not null,
  started_at timestamptz not null default now()
);

create table ladder_progress (
  player_id text not null references players on delete cascade,
  release_id text not null,
  group_no integer not null,
  -- Bit n stands for slot n.
  solved_mask integer not null default 0,
  passed boolean not null default false,
  version integer not null default 0,
  primary key (player_id, release_id, group_no)
);

-- How far a player has climbed, as the ranking orders it.
create table ladder_standings (
  player_id text not null references players on delete cascade,
  release_id text not null,
  highest_passed integer not null default 0,
  -- In the group after it.
  solved_count integer not null default 0,
  reached_at timestamptz not null default now(),
  last_played_group integer,
  primary key (player_id, release_id)
);
create index ladder_standings_rank
  on ladder_standings (release_id, highest_passed desc, solved_count desc, reached_at);

create table ladder_preferences (
  player_id text primary key references players on delete cascade,
  advance_mode text not null
);

-- Problems that staff took off the ladder.
create table ladder_withdrawn (
  problem_id text primary key,
  reason text not null,
  withdrawn_by text references players on delete set null,
  withdrawn_at timestamptz not null default now()
);
