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
  readonly args: {
    readonly name?: string
    readonly data?: { readonly type?: string }
    readonly chrome_mojo_event_info?: { readonly mojo_interface_tag?: string }
  }
}

/** Whoever asks for more than the tasks themselves gets slower ones. */
const tasksOnly = ['toplevel']
export const withEvents = [...tasksOnly, 'disabled-by-default-devtools.timeline', 'devtools.timeline']

/** Everything that the page's main thread did meanwhile, in microseconds. */
export async function traceMainThread(
  page: Page,
  work: () => Promise<unknown>,
  includedCategories = tasksOnly,
): Promise<readonly TraceEvent[]> {
  const session = await page.context().newCDPSession(page)
  const events: TraceEvent[] = []
  session.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  const isComplete = new Promise((done) => session.once('Tracing.tracingComplete', done))
  const traceConfig = { includedCategories, excludedCategories: ['*'] }
  await session.send('Tracing.start', { traceConfig, transferMode: 'ReportEvents' })
  await work()
  await session.send('Tracing.end')
  await isComplete
  // Browsers keep a process ready for the next page: the one that works is meant.
  const threads = events
    .filter(({ ph, name, args }) => ph === 'M' && name === 'thread_name' && args.name === 'CrRendererMain')
    .map(({ pid, tid }) => events.filter((event) => event.pid === pid && event.tid === tid && event.dur))
  return threads.sort((a, b) => b.length - a.length)[0]!
}

export const isTask = ({ name }: TraceEvent) => name === 'ThreadControllerImpl::RunTask'

/** Milliseconds for which the thread had the processor. */
export const timeOf = ({ dur, tdur }: TraceEvent) => (tdur ?? dur) / 1000

/** What the page does for whoever measures it, and for no player. */
export const isMeasuring = ({ args }: TraceEvent) =>
  args.chrome_mojo_event_info?.mojo_interface_tag?.startsWith('blink.mojom.DevTools') === true
