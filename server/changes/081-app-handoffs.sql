-- The way of a signed-in player from the app to the website: one code for each session, kept as a digest.
create table app_handoffs (
  session_id text primary key references sessions on delete cascade,
  digest text not null unique,
  path text not null,
  expires_at timestamptz not null
);
