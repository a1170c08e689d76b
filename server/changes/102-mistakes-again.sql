-- A mistake that was solved comes back once more after three days, and then after seven.
alter table problem_progress add column review_step integer not null default 0;
-- Missing: it waits already.
alter table problem_progress add column review_at timestamptz;

-- Problems that were handed out for runs and stages: a result counts no more than these.
create table challenge_handed (
  player_id text not null references players on delete cascade,
  challenge text not null,
  problem_id text not null,
  handed_at timestamptz not null default now()
);
create index challenge_handed_player on challenge_handed (player_id, challenge, handed_at);
