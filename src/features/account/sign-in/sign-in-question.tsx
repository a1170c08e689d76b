import { type Question, useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'

/**
 * Asks a guest to sign in for what only players with an account have, and leads back to it afterwards:
 *
 *     const [askToSignIn, question] = useSignInQuestion()
 *     if (!session.viewer) return askToSignIn({ title: texts.signInToUseAiSolve })
 */
export function useSignInQuestion() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { path, query } = usePlace()
  const [ask, question] = useConfirm()
  const here = query.size > 0 ? `${path}?${query}` : path
  const askToSignIn = async (about: Question, from = here) => {
    if (await ask({ confirm: texts.signIn, ...about })) navigation.push(`/login?${new URLSearchParams({ from })}`)
  }
  return [askToSignIn, question] as const
}
