-- With Turkish rules lower('I') is no "i": whoever had registered with a capital one could not sign in. Where they have
-- come again with small letters, that account keeps the address.
update players set email = null, email_verified_at = null where email is not null and id not in (
  select distinct on (lower(lower(email collate "C") collate "default")) id from players where email is not null
  order by lower(lower(email collate "C") collate "default"), lower(email) = lower(email collate "C") desc, created_at desc
);
drop index players_email;
create unique index players_email on players (lower(lower(email collate "C") collate "default"));
