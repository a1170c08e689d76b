create table push_devices (
  player_id text not null references players on delete cascade,
  device_id text not null,
  provider text not null,
  environment text not null,
  token text not null,
  authorization_status text not null,
  app_version text not null,
  build_number text not null,
  locale text not null,
  distribution_channel text not null,
  registered_at timestamptz not null default now(),
  primary key (player_id, device_id),
  unique (provider, token)
);
