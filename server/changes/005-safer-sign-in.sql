-- Marks the token of the last generation that was traded first; a copy of it is known by another mark.
alter table sessions add column traded_mark text not null default '';

-- Codes belong to who asked for them, so that nobody else can replace or spoil them.
alter table mail_codes add column asker text not null default '';
alter table mail_codes drop constraint mail_codes_pkey;
alter table mail_codes add primary key (purpose, address, asker);

-- When a guest last asked for a pass.
alter table players add column seen_at timestamptz not null default now();
