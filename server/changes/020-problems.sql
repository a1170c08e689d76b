-- What a player has done with each problem.
create table problem_progress (
  player_id text not null references players on delete cascade,
  problem_id text not null,
  -- When the player last saw it, whatever came of that.
  shown_at timestamptz not null default now(),
  solved_at timestamptz,
  last_was_right boolean,
  wrong_count integer not null default 0,
  last_wrong_at timestamptz,
  -- Among the mistakes that come back until they are solved.
  in_review boolean not null default false,
  primary key (player_id, problem_id)
);

create table problem_attempts (
  id text primary key,
  player_id text not null references players on delete cascade,
  problem_id text not null,
  -- solved, completed_with_mistakes or failed
  result text not null,
  -- PRACTICE, REVIEW, SINGLE, DAILY or LADDER
  source text not null,
  move_count integer not null,
  duration_ms integer not null,
  attempted_at timestamptz not null default now()
);
create index problem_attempts_player on problem_attempts (player_id, attempted_at desc);

create table problem_favorites (
  player_id text not null references players on delete cascade,
  problem_id text not null,
  added_at timestamptz not null default now(),
  primary key (player_id, problem_id)
);

-- What players say is wrong with a problem, for its authors.
create table problem_questions (
  id text primary key,
  player_id text references players on delete set null,
  problem_id text not null,
  revision integer,
  type text not null,
  source text not null,
  note text,
  asked_at timestamptz not null default now()
);

-- A series of problems that was handed out, each in one orientation: [{"problemId", "ordinal", "state"}].
create table practice_sessions (
  id text primary key,
  player_id text not null references players on delete cascade,
  kind text not null,
  problems jsonb not null,
  started_at timestamptz not null default now(),
  expires_at timestamptz not null
);

-- The eight problems of a day. Players of about the same rank share an edition.
create table daily_editions (
  id text primary key,
  day date not null,
  personalized boolean not null,
  problems jsonb not null
);

create table daily_progress (
  player_id text not null references players on delete cascade,
  day date not null,
  edition_id text not null,
  solved_mask integer not null default 0,
  version integer not null default 0,
  primary key (player_id, day)
);

-- Problems that came up in runs, so that others come first.
create table challenge_seen (
  player_id text not null references players on delete cascade,
  problem_id text not null,
  seen_at timestamptz not null default now(),
  primary key (player_id, problem_id)
);

create table challenge_bests (
  player_id text not null references players on delete cascade,
  -- BLITZ, ENDLESS or STAGE and its number
  challenge text not null,
  score integer not null,
  highest_difficulty text,
  stars integer not null default 0,
  passed boolean not null default false,
  tries integer not null default 1,
  reached_at timestamptz not null default now(),
  primary key (player_id, challenge)
);
