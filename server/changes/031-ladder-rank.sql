-- Who climbs the ladder is counted without those who have left; these few are found here, not among all players.
create index players_gone on players (id) where state <> 'ACTIVE';
