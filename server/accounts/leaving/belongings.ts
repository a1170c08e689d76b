/**
 * The tables that move with an account to another region, in the order in which they are copied: each stands after
 * those it refers to. The text says which rows are the player's.
 */
export const moving: Readonly<Record<string, string>> = {
  players: 'id = $1',
  identities: 'player_id = $1',
  legal_acceptances: 'player_id = $1',
  game_records: 'player_id = $1',
  game_analyses: 'player_id = $1',
  ratings: 'player_id = $1',
  rating_changes: 'player_id = $1',
  player_settings: 'player_id = $1',
  coach_preferences: 'player_id = $1',
  problem_progress: 'player_id = $1',
  problem_attempts: 'player_id = $1',
  problem_favorites: 'player_id = $1',
  challenge_seen: 'player_id = $1',
  challenge_bests: 'player_id = $1',
  ladder_progress: 'player_id = $1',
  ladder_standings: 'player_id = $1',
  ladder_preferences: 'player_id = $1',
  lesson_completions: 'player_id = $1',
}

/** Tables that name players and stay behind. What they hold of a player is erased a day after the move. */
export const staying: readonly string[] = [
  'app_handoffs',
  'arrivals',
  'client_errors',
  'commands',
  'daily_progress',
  'follows',
  'game_shares',
  'invites',
  'ladder_sessions',
  'ladder_withdrawn',
  'match_tickets',
  'practice_sessions',
  'problem_questions',
  'coach_games',
  'provider_nonces',
  'push_devices',
  'rematch_offers',
  'room_seats',
  'resource_uses',
  'sessions',
  'transfers',
]
