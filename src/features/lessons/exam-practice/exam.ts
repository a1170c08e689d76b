import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { serverJudge } from '#core/problems/judge.ts'
import { boardQuestion } from '#core/problems/problem.ts'
import { Task } from '#core/task.ts'
import { ProblemPlayer, type ProblemPlayerServices } from '#features/problems/player/problem-player.ts'
import type { QuestionVoice } from '../player/question-voice.ts'
import type { LessonExam, LessonExamItem, LessonExamService, LessonExamSession } from './exam-service.ts'

/** An exam from its introduction to its result. */
export class Exam {
  state: 'loading' | 'failed' | 'ready' = 'loading'
  summary: LessonExam | undefined
  session: LessonExamSession | undefined
  item: LessonExamItem | undefined
  /** The question on the board. */
  player: ProblemPlayer | undefined
  readonly handing = new Task()
  isMuted = false
  /** The answer that the server judges at the moment. */
  private judging: Promise<unknown> = Promise.resolve()
  private readonly loads = new CurrentRun()
  private stopPlayer = () => {}

  constructor(
    private readonly slug: string,
    private readonly locale: AppUiLocale,
    private readonly service: LessonExamService,
    private readonly sounds: ProblemPlayerServices['sounds'],
    private readonly voice: QuestionVoice,
  ) {
    makeAutoObservable<this, 'stopPlayer'>(this, { stopPlayer: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    void this.load()
    const stopVoice = this.voice.start()
    return () => {
      this.loads.cancel()
      this.handing.leave()
      this.close()
      stopVoice()
    }
  }

  async load(): Promise<void> {
    await this.fetch(async () => {
      const summary = await this.service.exam(this.slug, this.locale)
      return () => {
        this.close()
        this.summary = summary
        this.session = undefined
      }
    })
  }

  /** Goes on with the exam that was begun, or takes it anew. */
  async begin(): Promise<void> {
    await this.fetch(async () => {
      const session = await this.service.start(this.slug, this.locale)
      return () => this.take(session)
    })
  }

  private async fetch(work: () => Promise<() => void>) {
    const isCurrent = this.loads.begin()
    this.state = 'loading'
    const apply = await work().catch(() => undefined)
    if (!isCurrent()) return
    runInAction(() => {
      this.state = apply ? 'ready' : 'failed'
      apply?.()
    })
  }

  private take(session: LessonExamSession) {
    this.session = session
    this.open(session.finished ? undefined : this.unanswered)
  }

  private get unanswered(): LessonExamItem | undefined {
    return this.session?.items.find(({ answered, itemNo }) => !answered && itemNo !== this.item?.itemNo)
  }

  private close() {
    this.stopPlayer()
    this.voice.stop()
    this.stopPlayer = () => {}
    this.player = undefined
    this.item = undefined
  }

  private open(item: LessonExamItem | undefined) {
    this.close()
    const { session, locale, service } = this
    if (!item || !session) return
    const { board, question, id } = item.segment
    if (!board || !question) return
    const judge = serverJudge(async (path) => {
      const answer = service.submit(session.id, item.itemNo, path, locale)
      this.judging = answer.catch(() => {})
      const { feedback, session: next } = await answer
      runInAction(() => {
        if (this.session?.id === next.id && !this.session.finished) this.session = next
      })
      return feedback
    })
    const player = new ProblemPlayer(
      boardQuestion({
        id,
        boardSize: board.size,
        playerToMove: question.playerColor === 'white' ? 'white' : 'black',
        initialStones: board.stones,
      }),
      { solved: () => {} },
      { sounds: { play: (effect) => !this.isMuted && this.sounds.play(effect) } },
      { judge, afterMistake: 'end', isQuiet: true },
    )
    this.item = item
    this.player = player
    this.stopPlayer = player.start()
    this.voice.ask(session, item.segment)
  }

  /** The question on the board has its verdict. */
  get isJudged(): boolean {
    return this.player?.state === 'solved' || this.player?.state === 'failed'
  }

  get hasMore(): boolean {
    return this.unanswered !== undefined
  }

  next(): void {
    this.open(this.unanswered)
  }

  hush(): void {
    this.voice.stop()
  }

  mute(): void {
    this.isMuted = !this.isMuted
    this.hush()
    this.voice.narrator.setMuted(this.isMuted)
  }

  /** How many questions would count as wrong now. An answer that is on its way counts first. */
  async countOpen(): Promise<number> {
    await this.judging
    return this.session?.items.filter(({ answered }) => !answered).length ?? 0
  }

  async handIn(): Promise<boolean> {
    const { session } = this
    if (!session) return false
    return this.handing.run(async () => {
      const finished = await this.service.handIn(session.id, this.locale)
      runInAction(() => this.take(finished))
    })
  }
}
