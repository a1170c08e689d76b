create table player_settings (
  player_id text primary key references players on delete cascade,
  version integer not null default 0,
  rule_preference text not null default 'FOLLOW_LANGUAGE',
  auto_advance_in_problems boolean not null default true,
  problem_move_placement_mode text not null default 'DIRECT',
  online_move_placement_mode text not null default 'CONFIRM',
  app_language text
);
