import { isJsonMap, type JsonMap } from '#core/json.ts'

type Earns = (data: JsonMap) => boolean

const isDone: Earns = ({ state }) => state === 'COMPLETED'

/** What brings a player forward, by the operation that told of it. */
const earning: Readonly<Record<string, Earns>> = {
  submitProblemAttemptV2: ({ outcome }) => outcome === 'CORRECT',
  completeDailyProblemSlot: ({ alreadyCompleted }) => alreadyCompleted === false,
  completeLadderProblem: () => true,
  completeKnowledgeMapLesson: isDone,
  completeLesson: isDone,
  endCoachGame: ({ gameRecordId }) => gameRecordId != null,
}

export function earnsProgress(operation: string, data: unknown): boolean {
  return isJsonMap(data) && Object.hasOwn(earning, operation) && earning[operation]!(data)
}
