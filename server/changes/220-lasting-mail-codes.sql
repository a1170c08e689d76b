-- A mailed code can be made again from this, so that the next mail holds the same one while it is good.
alter table mail_codes add column seed text;
