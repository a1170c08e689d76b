const rankTextPattern = /^\d{1,2}[kdp]$/i

/** The rank in a record's text, as 3k, 5d or 9p; undefined when it holds something else. */
export function parseRankText(text: string | undefined): string | undefined {
  const rank = text?.trim() ?? ''
  return rankTextPattern.test(rank) ? rank.toLowerCase() : undefined
}
