import { makeAutoObservable } from 'mobx'
import { microsecondsNow } from '#core/ids.ts'
import { Task } from '#core/task.ts'
import type { OpponentReport, OpponentService } from './opponent-service.ts'

/** Praising or reporting the opponent of one game, once. */
export class OpponentFeedback {
  isReporting = false
  readonly submitting = new Task<'praise' | 'report'>()
  /** However often it is sent. */
  private readonly key: string

  constructor(
    private readonly service: Pick<OpponentService, 'submit'>,
    private readonly roomId: string,
    name = 'feedback',
  ) {
    this.key = `${name}-${microsecondsNow()}`
    makeAutoObservable<this, 'key'>(this, { key: false }, { autoBind: true, deep: false })
  }

  start() {
    return this.submitting.leave
  }

  askForReport() {
    this.isReporting = true
  }

  closeReport() {
    this.isReporting = false
  }

  /** `known` asks again what the server has: until then the buttons rest. */
  praise(known: () => Promise<unknown>) {
    return this.submitting.run(() => this.service.submit(this.roomId, this.key).finally(known), 'praise')
  }

  report(report: OpponentReport, known: () => Promise<unknown>) {
    this.closeReport()
    return this.submitting.run(() => this.service.submit(this.roomId, this.key, report).finally(known), 'report')
  }
}
