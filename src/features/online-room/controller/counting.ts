import { makeAutoObservable, reaction } from 'mobx'
import type { BoardPoint } from '#core/go/stone.ts'
import { intForm, type JsonMap, jsonMapOrEmpty, numberForm, trimmedText } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { Task } from '#core/task.ts'
import type { RoomService } from '../room-service.ts'
import { type GameSession, isOver, mapsIn } from '../session/game-session.ts'
import { explainRoomFailure } from './refusals.ts'
import type { RoomLink } from './room-link.ts'

/** What the server makes of a position. */
export interface ScoreCount {
  readonly text: Sayable
  readonly deadStones: readonly BoardPoint[]
  /** As it can be proposed to the opponent. */
  readonly result: string | undefined
  readonly gameVersion: number
  readonly wasScoring: boolean
}

/** From this move on the referee can be called. */
const refereeMoves: Readonly<Record<number, number>> = { 9: 35, 13: 50 }
export const refereeMovesOn = (boardSize: number) => refereeMoves[boardSize] ?? 73

/** Counts of the position, and the referee who ends a settled game. */
export class RoomCounting {
  count: ScoreCount | undefined
  readonly counting = new Task()
  readonly refereeing = new Task()

  constructor(
    private readonly room: RoomService,
    private readonly link: RoomLink,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    const stop = reaction(() => positionKey(this.link.session), this.clear)
    return () => {
      stop()
      this.counting.leave()
      this.refereeing.leave()
    }
  }

  clear() {
    this.count = undefined
    this.counting.error = undefined
  }

  get failure(): Sayable | undefined {
    const { error } = this.counting
    if (error === undefined) return undefined
    const isLimit = ['ROOM_COUNT_LIMIT', 'ROOM_COUNT_ALREADY_USED'].includes(apiErrorCode(error) ?? '')
    return isLimit ? explainRoomFailure(error) : 'boardEstimateFailed'
  }

  /** Gives the count, unless the position has changed meanwhile. */
  async requestScoreCount(): Promise<ScoreCount | undefined> {
    const { session } = this.link
    if (!session || isOver(session) || session.moves.length === 0 || !this.link.canAct) return undefined
    const key = positionKey(session)
    const isSame = () => positionKey(this.link.session) === key
    await this.counting.run(async () => {
      try {
        const answer = await this.room.adjudicateGame(session.boardSize)
        if (isSame()) this.take(answer, session)
      } catch (error) {
        if (isSame()) throw error
      }
    })
    return isSame() ? this.count : undefined
  }

  private take(answer: JsonMap, session: GameSession) {
    this.count = parseScoreCount(answer, session)
  }

  get mayCallReferee(): boolean {
    const { session } = this.link
    return session !== undefined && session.moves.length >= refereeMovesOn(session.boardSize)
  }

  /** Ends a settled game; otherwise says why it goes on. */
  async requestReferee(): Promise<Sayable | undefined> {
    const { session } = this.link
    if (!session || !this.mayCallReferee) return undefined
    let verdict: Sayable | undefined
    await this.refereeing.run(async () => {
      try {
        const next = await this.room.refereeGame(session.gameVersion)
        this.link.take(next)
        if (isOver(next)) return
        verdict =
          next.gameVersion === session.gameVersion
            ? 'territoryOrGroupStatusIsStill'
            : 'thePositionChangedPleaseChooseYour'
      } catch (error) {
        if (apiErrorCode(error) === 'STALE_GAME_VERSION') this.link.catchUp()
        verdict = explainRoomFailure(error, 'theAiRefereeCouldNotReach')
      }
    })
    return this.link.session && isOver(this.link.session) ? undefined : verdict
  }
}

function positionKey(session: GameSession | undefined): string {
  return session ? `${session.gameVersion}:${session.status}:${session.positionHash}` : ''
}

export function parseScoreCount(answer: JsonMap, session: GameSession): ScoreCount {
  const { winner, margin } = jsonMapOrEmpty(answer.score)
  const points = numberForm(margin).toFixed(1)
  const wasScoring = session.status === 'scoring'
  const canMark = wasScoring && session.rules !== 'trompTaylor'
  return {
    text: (texts) => {
      const leader = winner === 'white' ? texts.white : texts.black
      const result = winner === 'draw' ? texts.currentScoreDraw : texts.xLeadsByX(leader, points)
      if (answer.provisional === false) return result
      return `${canMark ? texts.aiEstimateReviewAndMarkDead : texts.rawBoardEstimateDeadStonesAre}\n${result}`
    },
    deadStones: mapsIn(jsonMapOrEmpty(answer.deadStones).allDeadStones).map(({ col, row }) => ({
      column: intForm(col),
      row: intForm(row),
    })),
    result: trimmedText(answer.result),
    gameVersion: session.gameVersion,
    wasScoring,
  }
}
