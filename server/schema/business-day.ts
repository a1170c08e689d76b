import { businessDay } from '../business-day.ts'

export const queries = { businessDay: () => businessDay() }
