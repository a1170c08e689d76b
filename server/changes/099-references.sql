-- Where the database looks when a player goes: without these it reads the whole table for each of them.
create index arrivals_player on arrivals (player_id);
create index client_errors_player on client_errors (player_id);
create index ladder_sessions_player on ladder_sessions (player_id);
create index ladder_withdrawn_player on ladder_withdrawn (withdrawn_by);
create index practice_sessions_player on practice_sessions (player_id);
create index problem_questions_player on problem_questions (player_id);
create index provider_nonces_player on provider_nonces (player_id);
create index rematch_offers_player on rematch_offers (player_id);
create index room_seats_player on room_seats (player_id);

-- The game that somebody plays, among all that they have played.
create index room_seats_open on room_seats (player_id) where is_open;
