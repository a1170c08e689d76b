-- With which sign-in an opponent is looked for: the search ends with it.
alter table match_tickets add column session_id text;
