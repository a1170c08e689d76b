import { Bot } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import type { Get } from '#core/container.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import type { Problem } from '#core/problems/problem.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useSignInQuestion } from '#features/account/sign-in/sign-in-question.tsx'
import type { Tool } from '#ui/kit/game/tool-row.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import type { ProblemPlayer } from '../player/problem-player.ts'
import { problemAiHelp } from './ai-help.ts'
import { AiSolve } from './ai-solve.ts'

/** The engine's help on one page, which says why there is none. */
export const aiSolveOf =
  (get: Get) =>
  (problem: Problem): AiSolve | undefined => {
    const help = problemAiHelp(get(apiClientProvider), problem)
    return help && new AiSolve(help, get(snackBarsProvider).show)
  }

/** Asks the engine; guests are asked to sign in, by the question that comes with the tool. */
export function useAiSolveTool(player: ProblemPlayer, key: string): readonly [tool: Tool | undefined, ReactNode] {
  const texts = useTexts()
  const session = useService(sessionControllerProvider)
  const [askToSignIn, question] = useSignInQuestion()
  const { ai } = player
  const isSignedIn = Boolean(session.viewer)
  useEffect(() => {
    if (isSignedIn) void ai?.loadStatus()
  }, [ai, isSignedIn])
  if (!ai || ai.status?.supported === false) return [undefined, null]
  const ask = () =>
    session.viewer
      ? player.askAi()
      : askToSignIn({
          title: texts.signInToUseAiSolve,
          confirm: texts.aiSolveSignIn,
          confirmKey: 'problems.aiSolve.dialogAction',
        })
  const tool = {
    key,
    icon: <Bot />,
    label: texts.aiSolve,
    badge: ai.usesLeft,
    on: ai.isOpen || ai.isAnalyzing,
    run: player.canAskAi ? ask : undefined,
  }
  return [tool, question]
}
