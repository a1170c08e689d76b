import { ScrollText } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { intForm, readMap } from '#core/json.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { Problem } from '#core/problems/problem.ts'
import { Task } from '#core/task.ts'
import { useGoldFeatures } from '#features/gold/use-gold.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { Coin, Coins } from '#ui/kit/coin.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import type { PracticeSession } from './practice-session.ts'

const redeemProblemStandardAnswer = gql`
  mutation redeemProblemStandardAnswer($id: ID!, $revision: Int, $variant: String, $price: Int) {
    redeemProblemStandardAnswer(
      problemId: $id, problemRevision: $revision, variantKey: $variant, expectedPrice: $price
    ) { unlocked price balance }
  }`.changes('gold', 'gold-history')

interface AnswerOffer {
  /** The player has bought it, now or before. */
  readonly isUnlocked: boolean
  readonly price: number
  readonly balance: number
}

const readOffer = (value: unknown): AnswerOffer => {
  const { unlocked, price, balance } = readMap(value)
  return { isUnlocked: unlocked === true, price: intForm(price), balance: intForm(balance) }
}

/** Shows the solution: to whoever has tried, and before that for coins. */
export const SolutionButton = observer(function SolutionButton({ session }: { session: PracticeSession }) {
  const texts = useTexts()
  const api = useService(apiClientProvider)
  const snackBars = useService(snackBarsProvider)
  const buying = useController(() => new Task())
  const { goldWallet } = useGoldFeatures()
  const [ask, question] = useConfirm()
  const { player, canShowSolution, canBuySolution } = session
  if (!player || !(canShowSolution || (goldWallet && canBuySolution))) return null

  const redeem = ({ id, revision, variantKey }: Problem, price?: number) =>
    runGraphQlRequest(api, redeemProblemStandardAnswer, {
      variables: { id, revision: revision ?? null, variant: variantKey ?? null, price: price ?? null },
      parse: readOffer,
    })
  const buy = async () => {
    const { problem } = player
    // Another problem may have come meanwhile, or the answer.
    const isStillWanted = () => session.player === player && session.canBuySolution
    await buying.run(async () => {
      let offer = await redeem(problem)
      if (!offer.isUnlocked) {
        const isSure = await ask({
          title: texts.showAnswer,
          message: (
            <span className="flex flex-col gap-2">
              <Coins count={offer.price} className="text-xl" />
              <span className="text-sm">{texts.labelXX(texts.coinBalance, offer.balance)}</span>
            </span>
          ),
          isConfirmable: offer.balance >= offer.price,
          'data-key': 'problems.solution.buy',
        })
        if (!isSure || !isStillWanted()) return
        offer = await redeem(problem, offer.price)
      }
      if (!isStillWanted()) return
      if (!offer.isUnlocked) throw new Error('The price has changed')
      session.revealSolution()
    })
    if (buying.error !== undefined) snackBars.show('actionFailedTryAgain')
  }
  return (
    <>
      <Button
        kind="soft"
        size="small"
        icon={canShowSolution ? <ScrollText /> : <Coin />}
        className="self-center"
        busy={buying.isRunning}
        data-key="problems.solution.show"
        onClick={canShowSolution ? player.showSolution : buy}
      >
        {texts.showAnswer}
      </Button>
      {question}
    </>
  )
})
