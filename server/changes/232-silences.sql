-- What a device tells of days without a network is no older than this.
alter table sessions add column silent_since timestamptz;
