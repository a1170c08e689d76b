import type { ReviewAnalysis } from './analysis.ts'

/** Where the review of one game lies on this device. Judged anew it would come out a little different each time. */
export interface ReviewShelf {
  read(): Promise<ReviewAnalysis | undefined>
  write(review: ReviewAnalysis): Promise<void>
}

/** Counts up whenever a review says something else of the same game. */
const format = 4

export const writeReview = (review: ReviewAnalysis): string => JSON.stringify({ format, review })

/** Nothing for one of another form. */
export function readReview(text: string): ReviewAnalysis | undefined {
  // In a file a list has null where nothing stood: for a pass, or a position that nobody looked at.
  const stored = JSON.parse(text, (_, value) => (Array.isArray(value) ? value.map((item) => item ?? undefined) : value))
  return stored.format === format ? stored.review : undefined
}
