alter table players
  add column invite_code text unique,
  add column rated_games integer not null default 0,
  -- When the player came here from another region.
  add column arrived_at timestamptz,
  -- When the account was deleted or moved away; its row is erased some time later.
  add column closed_at timestamptz;

-- How often somebody tried one door since its count began.
create table limits (
  who text primary key,
  used integer not null,
  resets_at timestamptz not null
);

-- Codes sent by mail, the newest for each purpose and address.
create table mail_codes (
  purpose text not null,
  address text not null,
  code_hash text not null,
  tries integer not null default 0,
  sent_at timestamptz not null default now(),
  expires_at timestamptz not null,
  primary key (purpose, address)
);

-- Given to a provider's sign-in, which signs them; each is good once.
create table provider_nonces (
  nonce text primary key,
  provider text not null,
  player_id text references players on delete cascade,
  expires_at timestamptz not null
);

create table legal_acceptances (
  player_id text not null references players on delete cascade,
  document_type text not null,
  revision integer not null,
  document_id text not null,
  accepted_at timestamptz not null default now(),
  primary key (player_id, document_type, revision)
);

create table invites (
  invitee_id text primary key references players on delete cascade,
  inviter_id text not null references players on delete cascade,
  status text not null default 'BOUND',
  bound_at timestamptz not null default now(),
  activated_at timestamptz
);
create index invites_inviter on invites (inviter_id, bound_at desc);

-- Commands that may arrive twice but act once, with what they answered.
create table commands (
  player_id text not null references players on delete cascade,
  key text not null,
  digest text not null,
  answer jsonb not null,
  made_at timestamptz not null default now(),
  primary key (player_id, key)
);
create index commands_age on commands (made_at);

-- Accounts that move, or moved, from here to another region.
create table transfers (
  id text primary key,
  player_id text not null,
  target text not null,
  -- QUEUED, MOVING, DONE, FAILED
  phase text not null default 'QUEUED',
  error_code text,
  requested_at timestamptz not null default now()
);

-- Accounts that came from another region and wait for their player to sign in with the hand-off code.
create table arrivals (
  transfer_id text primary key,
  player_id text not null references players on delete cascade,
  -- Where the code was used; this device may lose the answer and ask again for a while.
  device_id text,
  expires_at timestamptz not null
);
