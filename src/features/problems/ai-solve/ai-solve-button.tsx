import { Bot } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import type { Get } from '#core/container.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import type { Problem } from '#core/problems/problem.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useConfirm } from '#ui/kit/confirm.tsx'
import { ToolButton } from '#ui/kit/practice-stage.tsx'
import { snackBarsProvider } from '#ui/kit/snack-bars.ts'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import type { ProblemPlayer } from '../player/problem-player.ts'
import { problemAiHelp } from './ai-help.ts'
import { AiSolve } from './ai-solve.ts'

/** The engine's help on one page, which says why there is none. */
export const aiSolveOf =
  (get: Get, say: (what: Sayable) => string) =>
  (problem: Problem): AiSolve | undefined => {
    const help = problemAiHelp(get(apiClientProvider), problem)
    return help && new AiSolve(help, (what) => get(snackBarsProvider).show(say(what)))
  }

/** Asks the engine; guests are asked to sign in. */
export const AiSolveButton = observer(function AiSolveButton({
  player,
  'data-key': dataKey,
}: {
  player: ProblemPlayer
  'data-key': string
}) {
  const texts = useTexts()
  const session = useService(sessionControllerProvider)
  const navigation = useNavigation()
  const { path, query } = usePlace()
  const [ask, question] = useConfirm()
  const { ai } = player
  const isSignedIn = Boolean(session.viewer)
  useEffect(() => {
    if (isSignedIn) void ai?.loadStatus()
  }, [ai, isSignedIn])
  if (!ai || ai.status?.supported === false) return null
  const run = async () => {
    if (session.viewer) return player.askAi()
    const wantsToSignIn = await ask({
      title: texts.signInToUseAiSolve,
      confirm: texts.aiSolveSignIn,
      confirmKey: 'problems.aiSolve.dialogAction',
    })
    const from = query.size > 0 ? `${path}?${query}` : path
    if (wantsToSignIn) navigation.push(`/login?${new URLSearchParams({ from })}`)
  }
  return (
    <>
      <ToolButton
        icon={<Bot />}
        label={texts.aiSolve}
        badge={ai.usesLeft}
        on={ai.isOpen}
        data-key={dataKey}
        onClick={player.canAskAi ? run : undefined}
      />
      {question}
    </>
  )
})
