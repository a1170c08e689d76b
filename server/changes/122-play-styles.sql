-- How the owner played the game: read off its moves once, when somebody asks for a style.
alter table game_records add column traits jsonb;
alter table player_settings add column shares_style boolean not null default true;
