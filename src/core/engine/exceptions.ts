/** This device has no engine: its library could not be loaded. */
export class KatagoUnavailableException extends Error {
  override name = 'KatagoUnavailableException'
}

/** The engine refused, failed, or is gone. */
export class KatagoEngineException extends Error {
  override name = 'KatagoEngineException'
}

/** The caller gave up while it waited for the engine. */
export class OfflineAiEngineLeaseCancelledException extends Error {
  override name = 'OfflineAiEngineLeaseCancelledException'
}
