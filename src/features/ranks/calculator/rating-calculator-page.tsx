import { useState } from 'react'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { RatingCalculatorView, type RatingInput } from './rating-calculator-view.tsx'
import { estimateRating, type RatingEstimate, type RatingGameResult } from './rating-estimate.ts'

const untouched: RatingInput = { rating: '1500', deviation: '350' }

/** What was typed as a number that a rating can be. */
const read = (text: string) => (/^\s*\d*[.,]?\d+\s*$/.test(text) ? Number(text.replace(',', '.')) : 0)

export default function RatingCalculatorPage() {
  const snackBars = useService(snackBarsProvider)
  const [mine, setMine] = useState(untouched)
  const [opponent, setOpponent] = useState(untouched)
  const [result, setResult] = useState<RatingGameResult>('win')
  const [history, setHistory] = useState<readonly RatingEstimate[]>([])

  const leaveFields = () => (document.activeElement as HTMLElement | null)?.blur()
  const calculate = () => {
    const numbers = [mine.rating, mine.deviation, opponent.rating, opponent.deviation].map(read)
    const estimate = numbers.every((number) => number > 0) && estimateRating(result, ...(numbers as Four))
    if (!estimate || !Number.isFinite(estimate.newRating)) return snackBars.show('enterValidNumbers')
    leaveFields()
    setHistory([...history, estimate])
  }
  const reset = () => {
    leaveFields()
    setMine(untouched)
    setOpponent(untouched)
    setResult('win')
    setHistory([])
  }
  return (
    <RatingCalculatorView
      {...{ mine, opponent, result, history }}
      onMine={setMine}
      onOpponent={setOpponent}
      onResult={setResult}
      onCalculate={calculate}
      onReset={reset}
    />
  )
}

type Four = [number, number, number, number]
