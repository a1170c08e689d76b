import { makeAutoObservable, runInAction } from 'mobx'
import type { Get } from '#core/container.ts'
import { offlineEnginesProvider } from '#core/engine/offline-engines.ts'
import { EngineTable } from '#core/engine/table.ts'
import { SayableError } from '#core/net/explain.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { Task } from '#core/task.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { newCoachRemarkEngine } from '#features/coach/feature-speech/remark-engine.ts'
import { strengthIndexForRank } from '#features/coach/feature-speech/strength.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { coachGameServiceProvider, serviceForSession } from './coach-game-service.ts'
import { CoachPlayController } from './coach-play-controller.ts'
import { type TeachingJournal, teachingJournalProvider } from './teaching-journal.ts'
import type { TeachingRecord } from './teaching-record.ts'

/** A game on its way from the disk. */
export class StoredGame {
  record: TeachingRecord | undefined
  readonly loading = new Task()

  constructor(
    private readonly scope: string,
    private readonly id: string,
    private readonly journal: TeachingJournal,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    void this.load()
    return this.loading.leave
  }

  load() {
    return this.loading.run(async () => {
      const record = await this.journal.findTeachingRecord(this.scope, this.id)
      if (!record) throw new SayableError('thisGameIsNoLongerAvailable')
      runInAction(() => {
        this.record = record
      })
    })
  }
}

export const newStoredGame = (get: Get, scope: string, id: string) =>
  new StoredGame(scope, id, get(teachingJournalProvider))

export const newCoachPlay = (get: Get, record: TeachingRecord, speech: CoachSpeechController, openAnew: () => void) =>
  new CoachPlayController(record, {
    speech,
    remarks: newCoachRemarkEngine(get, 'aiGame', record, () =>
      strengthIndexForRank(get(sessionControllerProvider).viewer?.goRank),
    ),
    openAnew,
    journal: get(teachingJournalProvider),
    service: serviceForSession(record.sessionKey, get(coachGameServiceProvider)),
    engine: new EngineTable((wish) => get(offlineEnginesProvider).findGrade(record.level, record.grade, wish), 'Coach'),
    lifecycle: get(lifecycleProvider),
  })
