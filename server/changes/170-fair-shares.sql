-- From which networks, as digests and the widest first, something was asked for that there is little of.
alter table game_analyses add column networks text;
alter table match_tickets add column networks text;
-- Of whom one of the server's players keeps company.
alter table rooms add column house_networks text;
