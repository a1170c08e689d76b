import type { Page } from 'playwright-core'

export interface TraceEvent {
  readonly name: string
  readonly ph: string
  readonly pid: number
  readonly tid: number
  readonly ts: number
  readonly dur: number
  /** The part of it in which the thread had the processor: others may want it too. */
  readonly tdur?: number
  readonly args: { readonly name?: string; readonly data?: { readonly type?: string } }
}

/** Everything that the page's main thread did meanwhile, in microseconds. */
export async function traceMainThread(page: Page, work: () => Promise<unknown>): Promise<readonly TraceEvent[]> {
  const session = await page.context().newCDPSession(page)
  const events: TraceEvent[] = []
  session.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  const isComplete = new Promise((done) => session.once('Tracing.tracingComplete', done))
  const traceConfig = { includedCategories: ['toplevel', 'disabled-by-default-devtools.timeline', 'devtools.timeline'] }
  await session.send('Tracing.start', { traceConfig, transferMode: 'ReportEvents' })
  await work()
  await session.send('Tracing.end')
  await isComplete
  const scripts = events.find(({ name }) => name === 'EvaluateScript' || name === 'FunctionCall')
  const main = events.filter(
    ({ ph, name, args }) => ph === 'M' && name === 'thread_name' && args.name === 'CrRendererMain',
  )
  const { pid, tid } = main.find((thread) => thread.pid === scripts?.pid) ?? main[0]!
  return events.filter((event) => event.pid === pid && event.tid === tid && event.dur)
}

/** Milliseconds for which the thread had the processor. */
export const timeOf = ({ dur, tdur }: TraceEvent) => (tdur ?? dur) / 1000
