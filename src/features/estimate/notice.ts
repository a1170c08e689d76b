import type { PositionEstimateController, PositionEstimateLoadState } from '#core/engine/estimate/controller.ts'
import type { PositionEstimatePreparationFailure } from '#core/engine/estimate/estimator.ts'
import type { PlainTextId } from '#core/l10n/table.ts'

const preparationFailures: Readonly<Record<PositionEstimatePreparationFailure, PlainTextId>> = {
  manifestUnavailable: 'couldNotLoadTheResourceList',
  wifiRequired: 'automaticDownloadIsPausedBecauseYou',
  network: 'networkConnectionFailedCheckYourConnection',
  corrupted: 'couldNotPrepareTheResourcesNeeded',
  storage: 'couldNotWriteTheFileCheck',
}

const endings: Readonly<Partial<Record<PositionEstimateLoadState, PlainTextId>>> = {
  unavailable: 'couldNotPrepareTheResourcesNeeded',
  failed: 'boardEstimateFailed',
  cancelled: 'estimateCancelled',
  timedOut: 'theOnDevicePositionEstimateTimed',
}

/** Why a run has ended without an estimate; nothing while it runs, and when there is one. */
export function estimateNotice({
  load,
  preparation: { failure },
}: Pick<PositionEstimateController, 'load' | 'preparation'>): PlainTextId | undefined {
  return load === 'unavailable' && failure ? preparationFailures[failure] : endings[load]
}
