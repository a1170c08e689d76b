const mostOnPage = 100

/** How many rows a page has. Ask the database for one more: it tells whether another page follows. */
export function pageSize(first?: number | null, usual = 20): number {
  return Math.min(Math.max(first ?? usual, 1), mostOnPage)
}

/** A page in every shape that lists have; the schema picks. `rows` may hold one more than the page. */
export function pageOf<Row>(rows: readonly Row[], size: number, cursorOf: (row: Row) => string) {
  const items = rows.slice(0, size)
  const hasNextPage = rows.length > size
  const edges = items.map((node) => ({ node, cursor: cursorOf(node) }))
  const endCursor = edges.at(-1)?.cursor
  return {
    items,
    nodes: items,
    edges,
    hasNextPage,
    endCursor,
    pageInfo: { hasNextPage, endCursor },
    nextCursor: hasNextPage ? endCursor : undefined,
  }
}
