-- The races of a month look at its games only, among all that were ever played.
create index rating_changes_games on rating_changes (occurred_at) where kind = 'GAME';
