create table secrets (
  name text primary key,
  value text not null
);

-- Guests and people with an account. A guest who registers stays the same row and keeps all that refers to it.
create table players (
  id text primary key,
  kind text not null check (kind in ('GUEST', 'FULL')),
  -- ACTIVE, DISABLED, TRANSFERRING, DELETED
  state text not null default 'ACTIVE',
  install_id text unique,
  device_id text,
  email text,
  email_verified_at timestamptz,
  password_hash text,
  display_name text,
  biography text,
  preferred_language text,
  avatar_url text,
  profile_version integer not null default 0,
  go_rank text,
  rating_val double precision not null default 0,
  rank_version integer not null default 0,
  tier text not null default 'FREE',
  internal_tester boolean not null default false,
  internal_capabilities text[] not null default '{}',
  created_at timestamptz not null default now()
);
create unique index players_email on players (lower(email));
create index players_device on players (device_id) where kind = 'GUEST';

create table identities (
  provider text not null,
  subject text not null,
  player_id text not null references players on delete cascade,
  email text,
  bound_at timestamptz not null default now(),
  primary key (provider, subject)
);
create index identities_player on identities (player_id);

create table sessions (
  id text primary key,
  player_id text not null references players on delete cascade,
  -- Counts the refresh tokens given out; the newest and the one before it are good.
  generation integer not null default 1,
  refreshed_at timestamptz not null default now(),
  -- Access tokens of an older version are no longer taken.
  version integer not null default 1,
  device_id text,
  client_type text not null,
  device_label text not null,
  client_version text,
  login_provider text not null,
  created_at timestamptz not null default now(),
  last_seen_at timestamptz not null default now(),
  expires_at timestamptz not null,
  -- The code that requests with this session are refused with from now on.
  ended_code text
);
create index sessions_player on sessions (player_id);
