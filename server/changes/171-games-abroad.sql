-- The region that hosts a game, when it is another one. Here stands then only who plays in it: an empty room keeps the
-- seat, so that nobody sits in two games.
alter table rooms add column host text;
