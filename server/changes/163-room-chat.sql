-- What two players say to each other during a game, from a list of phrases.
create table room_chat (
  room_id text not null references rooms on delete cascade,
  sequence integer not null,
  player_id text not null references players on delete cascade,
  seat_color text not null,
  preset_code text not null,
  -- The same message sent again is not said twice.
  key text not null,
  said_at timestamptz not null default now(),
  primary key (room_id, sequence),
  unique (room_id, player_id, key)
);
create index room_chat_player on room_chat (player_id);

-- Whom a player does not want to hear, in any game.
create table chat_mutes (
  player_id text not null references players on delete cascade,
  muted_id text not null references players on delete cascade,
  primary key (player_id, muted_id)
);
create index chat_mutes_muted on chat_mutes (muted_id);

-- Praise and reports: one for each player and game. It is kept with the account that it speaks of.
create table opponent_feedback (
  id text primary key,
  player_id text not null references players on delete cascade,
  -- No reference: who gave it may leave.
  giver_id text not null,
  room_id text not null,
  -- PRAISE, REPORT
  kind text not null,
  reason text,
  detail text,
  -- How the game stood: its state, result and number of moves.
  game jsonb not null,
  review_status text not null default 'PENDING',
  created_at timestamptz not null default now(),
  unique (room_id, giver_id)
);
create index opponent_feedback_player on opponent_feedback (player_id, kind);
