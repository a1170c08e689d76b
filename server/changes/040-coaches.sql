create table coach_preferences (
  player_id text not null references players on delete cascade,
  coach_locale text not null,
  coach_slug text not null,
  primary key (player_id, coach_locale)
);
