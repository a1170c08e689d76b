-- The races of a month look at the ranks that were chosen in it, too.
create index rating_changes_choices on rating_changes (occurred_at) where kind = 'MEMBER_RESELECTION';
