import { Refusal } from '../refusal.ts'

const closed = () => {
  throw new Refusal('RATINGS_CLOSED', 'There are no ratings yet', { httpStatus: 503 })
}

export const queries = { userStats: closed, myRating: closed, myRatingHistory: closed }
