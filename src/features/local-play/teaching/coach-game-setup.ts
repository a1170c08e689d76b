import { makeAutoObservable, runInAction } from 'mobx'
import type { Get } from '#core/container.ts'
import { type WeightsCatalogue, weightsCatalogueProvider } from '#core/engine/weights/catalogue.ts'
import { gradeOfLevel, type OfflineAiLevel } from '#core/engine/weights/grades.ts'
import { defaultKomiFor } from '#core/go/rules.ts'
import { ulid } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, SayableError } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { Task } from '#core/task.ts'
import {
  type CoachGameService,
  type ColorChoice,
  coachGameServiceProvider,
  isUsableLocalSession,
  serviceForSession,
} from './coach-game-service.ts'
import { deliverEndReport, type TeachingJournal, teachingJournalProvider } from './teaching-journal.ts'
import { newTeachingRecord, type TeachingRecord } from './teaching-record.ts'
import { abortedReport, hasPendingEndReport } from './teaching-report.ts'

const outOfGames = 'RESOURCE_QUOTA_EXHAUSTED'

export interface SetupServices {
  readonly journal: TeachingJournal
  readonly service: CoachGameService
  readonly weights: Pick<WeightsCatalogue, 'loadOfflineAiGradeTable'>
}

/** What the player chooses before a game against a coach, and the games that lie on this device. */
export class CoachGameSetup {
  level: OfflineAiLevel = 'beginner'
  color: ColorChoice = 'black'
  reminders = true
  /** The game goes on by simple rules where there is no engine; else it waits for one. */
  playsWithoutEngine = false
  records: readonly TeachingRecord[] = []
  /** Some games could not be read. */
  isIncomplete = false
  readonly listing = new Task()
  readonly starting = new Task()

  /** A game that was asked for and did not begin: asking for the same again asks for that very game. */
  private pending: { readonly wish: string; readonly id: string } | undefined

  /** `scope` tells whose games these are. */
  constructor(
    private readonly scope: string,
    private readonly services: SetupServices,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    void this.list()
    return this.starting.leave
  }

  get isOutOfGames(): boolean {
    return apiErrorCode(this.starting.error) === outOfGames
  }

  get refusal(): Sayable | undefined {
    const { error } = this.starting
    if (error === undefined) return undefined
    return explain(error, { [outOfGames]: 'youveUsedTodaysTeachingGamesYou' }, 'theTeachingGameCouldNotStart')
  }

  async list() {
    const { journal, service } = this.services
    await this.listing.run(async () => {
      const { records, skipped } = await journal.listTeachingRecords(this.scope)
      for (const record of records.filter(hasPendingEndReport)) {
        void deliverEndReport(record, journal, serviceForSession(record.sessionKey, service))
      }
      runInAction(() => {
        this.records = records
        this.isIncomplete = skipped > 0
      })
    })
  }

  choose(choice: Partial<Pick<CoachGameSetup, 'level' | 'color' | 'reminders' | 'playsWithoutEngine'>>) {
    Object.assign(this, choice)
  }

  /** Answers the id of the game, which then lies on the device. */
  async begin(coach: string): Promise<string | undefined> {
    let id: string | undefined
    const isDone = await this.starting.run(async () => {
      const record = await this.newGame(coach)
      await this.services.journal.commitTeachingRecord(record).catch((cause) => {
        throw new SayableError('couldNotWriteTheFileCheck', { cause })
      })
      this.pending = undefined
      id = record.id
    })
    return isDone ? id : undefined
  }

  private async newGame(coach: string): Promise<TeachingRecord> {
    const { service, weights } = this.services
    const { scope, level, color, reminders, playsWithoutEngine } = this
    const id = this.idFor([level, color, coach].join('|'))
    const start = await service
      .startCoachGame({ clientSessionId: id, coachSlug: coach, level, color })
      .catch((error) => this.giveUp(apiErrorCode(error) === outOfGames, error))
    if (!isUsableLocalSession(start, level)) {
      if (start.sessionKey) service.endCoachGame(abortedReport(id)).catch(() => {})
      return this.giveUp(true, new SayableError('thisVersionCannotPlayThisTeaching'))
    }
    const settings = { size: 9, handicap: 0, rules: 'chinese', komi: defaultKomiFor('chinese') } as const
    const grade = gradeOfLevel(await weights.loadOfflineAiGradeTable(), level)
    const { sessionKey, hintQuota, humanColor } = start
    return newTeachingRecord({
      ...{ id, scope, settings, level, grade, coach, reminders, playsWithoutEngine, sessionKey },
      playerColor: humanColor!,
      hintMode: hintQuota.mode,
    })
  }

  private idFor(wish: string): string {
    if (this.pending?.wish !== wish) this.pending = { wish, id: ulid() }
    return this.pending.id
  }

  private giveUp(isSettled: boolean, error: unknown): never {
    if (isSettled) this.pending = undefined
    throw error
  }
}

export const newCoachGameSetup = (get: Get, scope: string) =>
  new CoachGameSetup(scope, {
    journal: get(teachingJournalProvider),
    service: serviceForSession(scope, get(coachGameServiceProvider)),
    weights: get(weightsCatalogueProvider),
  })
