import type { OfflineWeightFailure } from '../weights/failure.ts'

export type AiPracticeResourceFailure = OfflineWeightFailure

/** A model could not be made ready. */
export class AiPracticeResourceException extends Error {
  constructor(
    readonly kind: AiPracticeResourceFailure,
    message: string,
  ) {
    super(message)
    this.name = `AiPracticeResourceException(AiPracticeResourceFailure.${kind})`
  }
}
