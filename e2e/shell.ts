import type { Page } from 'playwright-core'

/** What the native side of the phone app answers, by channel and method. */
export type NativeAnswers = Readonly<Record<string, Readonly<Record<string, unknown>>>>

/**
 * Lets the page believe that it runs in the phone app. What a "take…" call hands over is gone afterwards, also when
 * the page is loaded anew. `called` tells which calls came in.
 */
export async function pretendShell(page: Page, answers: NativeAnswers) {
  const called: string[] = []
  const left = new Map<string, unknown>(
    Object.entries(answers).flatMap(([channel, methods]) =>
      Object.entries(methods).map(([method, answer]) => [`${channel}.${method}`, answer] as const),
    ),
  )
  await page.exposeFunction('answerNatively', (name: string) => {
    called.push(name)
    const value = left.get(name) ?? null
    if (name.includes('.take')) left.delete(name)
    return { value }
  })
  const headers = Object.entries(answers).map(([name, methods]) => ({
    name,
    methods: Object.keys({ ...methods, addListener: '', removeListener: '' }).map((method) => ({
      name: method,
      rtype: method === 'addListener' ? 'callback' : 'promise',
    })),
  }))
  await page.addInitScript((PluginHeaders) => {
    Object.assign(window, {
      CapacitorCustomPlatform: { name: 'android', plugins: {} },
      Capacitor: {
        PluginHeaders,
        nativePromise: (channel: string, method: string) =>
          (window as unknown as { answerNatively(name: string): unknown }).answerNatively(`${channel}.${method}`),
        nativeCallback: async () => 'callback',
      },
    })
  }, headers)
  return { called }
}
