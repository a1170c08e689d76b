-- The new ladder begins with gentler problems and takes nothing from anybody: its groups below the grade that a player had
-- reached on the old one, with four groups for each grade, count as passed.
create temporary table carried on commit drop as
  select player_id, reached_at, highest_passed / 4 * 4 as groups from ladder_standings
  where release_id = 'climb-1' and highest_passed >= 4;

insert into ladder_progress (player_id, release_id, group_no, solved_mask, passed, version)
  select player_id, 'climb-2', group_no, 31, true, 1 from carried, generate_series(1, groups) as group_no
  on conflict (player_id, release_id, group_no) do update set solved_mask = excluded.solved_mask, passed = true;

insert into ladder_standings as known (player_id, release_id, highest_passed, reached_at)
  select player_id, 'climb-2', groups, reached_at from carried
  on conflict (player_id, release_id) do update set
    highest_passed = greatest(known.highest_passed, excluded.highest_passed);
