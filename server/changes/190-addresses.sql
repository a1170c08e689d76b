-- With Turkish rules lower('I') is no "i": whoever had registered with a capital one could not sign in. Where they have
-- come again with small letters, that account keeps the address.
update players set email = null, email_verified_at = null from (
  select id, row_number() over (
    partition by lower(lower(email collate "C") collate "default")
    order by lower(email) = lower(email collate "C") desc, created_at desc
  ) as place from players where email is not null
) as known
where known.id = players.id and place > 1;
drop index players_email;
create unique index players_email on players (lower(lower(email collate "C") collate "default"));
