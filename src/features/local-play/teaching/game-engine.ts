import { CoachEngineDriver } from '#core/engine/coach-engine-driver.ts'
import type { OfflineEngines } from '#core/engine/offline-engines.ts'
import type { WeightsCatalogue } from '#core/engine/weights/catalogue.ts'
import { OfflineWeightException } from '#core/engine/weights/failure.ts'
import type { OfflineAiGrade, OfflineAiLevel } from '#core/engine/weights/grades.ts'
import { gradeTableOf } from '#core/engine/weights/manifest.ts'
import type { GameEngine } from './coach-play-controller.ts'

/** The engine of one game. Weights that the device lacks are fetched first. */
export class CoachGameEngine implements GameEngine {
  private driver: CoachEngineDriver

  constructor(
    private readonly engines: OfflineEngines,
    private readonly catalogue: Pick<WeightsCatalogue, 'latest'>,
    grade: OfflineAiGrade,
  ) {
    this.driver = new CoachEngineDriver(engines, { beginner: grade })
  }

  async ensureEngine(level: OfflineAiLevel): Promise<boolean> {
    if (await this.driver.ensureEngine(level)) return true
    if (!this.driver.weightsMissing || !(await this.fetchWeights(level))) return false
    return this.driver.ensureEngine(level)
  }

  engineMove(...asked: Parameters<GameEngine['engineMove']>) {
    return this.driver.engineMove(...asked)
  }

  analyse(...asked: Parameters<GameEngine['analyse']>) {
    return this.driver.analyse(...asked)
  }

  ownership(...asked: Parameters<GameEngine['ownership']>) {
    return this.driver.ownership(...asked)
  }

  interrupt() {
    this.driver.interrupt()
  }

  discardEngine() {
    return this.driver.discardEngine()
  }

  /** An older game may name a file that is no longer offered: the one of its level takes its place. */
  private async fetchWeights(level: OfflineAiLevel): Promise<boolean> {
    const manifest = await this.catalogue.latest()
    const entry = manifest?.grades.find((grade) => grade.level === level)
    if (!manifest || !entry) return false
    try {
      await this.engines.weights.downloadOfflineWeights(entry)
    } catch (error) {
      if (error instanceof OfflineWeightException) return false
      throw error
    }
    this.driver = new CoachEngineDriver(this.engines, gradeTableOf(manifest))
    return true
  }
}
