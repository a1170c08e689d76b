export type OfflineWeightFailure = 'wifiRequired' | 'network' | 'corrupted' | 'storage'

/** A weights file could not be made ready. */
export class OfflineWeightException extends Error {
  constructor(
    readonly kind: OfflineWeightFailure,
    message: string,
  ) {
    super(message)
    this.name = `OfflineWeightException(OfflineWeightFailure.${kind})`
  }
}
