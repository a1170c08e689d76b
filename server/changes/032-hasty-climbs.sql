-- Who passed a group faster than anybody can is not in the ranking.
alter table ladder_standings add column is_hasty boolean not null default false;
