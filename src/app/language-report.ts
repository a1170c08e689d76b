import { reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import { appUiLocales } from '#core/l10n/locale.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { appLanguageProvider } from './language.ts'

const reportAppLanguage = gql`
  mutation reportAppLanguage($language: String!) { reportAppLanguage(language: $language) }`

const settleMs = 300
const retryMs = 30_000
const freshMs = 300_000

interface Report {
  readonly userId: string
  readonly language: string
}

/** Keeps the backend informed in which language an account reads the app: mails and default rules follow it. */
export function reportLanguage(get: Get): () => void {
  const session = get(sessionControllerProvider)
  const language = get(appLanguageProvider)
  let wanted: Report | undefined
  let reported: Report | undefined
  let reportedAt = 0
  let isSending = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const schedule = (delay = settleMs) => {
    clearTimeout(timer)
    if (wanted && wanted !== reported && !isSending) timer = setTimeout(send, delay)
  }
  const send = async () => {
    const report = wanted
    if (!report || session.viewer?.id !== report.userId) return
    isSending = true
    const isTaken = await runGraphQlRequest(get(apiClientProvider), reportAppLanguage, {
      variables: { language: report.language },
      parse: (value) => value === true,
    }).catch(() => false)
    isSending = false
    if (isTaken) {
      reported = report
      reportedAt = Date.now()
    }
    schedule(isTaken ? settleMs : retryMs)
  }
  const stops = [
    reaction(
      () => [session.viewer?.id, appUiLocales[language.locale].tag] as const,
      ([userId, tag]) => {
        wanted = userId ? { userId, language: tag } : undefined
        schedule()
      },
      { fireImmediately: true, equals: (a, b) => a[0] === b[0] && a[1] === b[1] },
    ),
    get(lifecycleProvider).listen((state) => {
      if (state !== 'resumed' || (wanted === reported && Date.now() - reportedAt < freshMs)) return
      reported = undefined
      schedule()
    }),
  ]
  return () => {
    wanted = undefined
    clearTimeout(timer)
    for (const stop of stops) stop()
  }
}
