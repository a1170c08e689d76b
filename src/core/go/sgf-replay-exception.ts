export type SgfFailureKind =
  | 'malformedSgf'
  | 'unsupportedGame'
  | 'unsupportedFileFormat'
  | 'unsupportedRules'
  | 'unsupportedSetupEdit'
  | 'illegalMove'

/** Why a record cannot be read or replayed. */
export class SgfReplayException extends Error {
  override name = 'SgfReplayException'

  constructor(
    readonly kind: SgfFailureKind,
    message?: string,
    /** Counted from 1. */
    readonly moveNumber?: number,
  ) {
    super(message)
  }

  override toString(): string {
    return `SgfReplayException(${this.kind}, moveNo: ${this.moveNumber ?? null}, ${this.message || null})`
  }
}
