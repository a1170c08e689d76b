import { useState } from 'react'
import { strongestEngineProvider } from '#core/engine/offline-engines.ts'
import { EngineTable } from '#core/engine/table.ts'
import { defaultOfflineAiGrades } from '#core/engine/weights/grades.ts'
import { LocalReview } from '#features/records/local-review.ts'
import { LocalReviewScreen } from '#features/records/local-review-screen.tsx'
import { codeOf } from '#features/records/poster-link.ts'
import { ShareResult } from '#features/records/result-poster.tsx'
import { playThrough } from '#features/review/reviewed-game.ts'
import { useController } from '#ui/controller.ts'
import { beginnersGame } from './people/beginners-game.ts'
import { asked, face } from './people/people.ts'
import { Stage } from './stage.tsx'

/** "?records" is the review of a game by this device, with "&poster" the picture of its result. */
export default function RecordsPage() {
  return <Stage>{asked.has('poster') ? <Poster /> : <Review />}</Stage>
}

const game = playThrough({ id: 'development', sgf: beginnersGame, names: { black: 'Takeo', white: 'Mia' } })!

function Review() {
  const review = useController((get) => new LocalReview(game, new EngineTable(get(strongestEngineProvider))))
  return <LocalReviewScreen review={review} elo={defaultOfflineAiGrades.advanced.elo} />
}

function Poster() {
  const [open, setOpen] = useState(true)
  return (
    <ShareResult
      open={open}
      onClose={() => setOpen(false)}
      recordId="development"
      link={{ code: codeOf('https://kaloran.net/s/K7MQ4X'), isOwn: true, host: 'kaloran.net' }}
      game={{
        black: { name: 'Takeo', rank: '8k', avatarUrl: face('male-07') },
        white: { name: 'Mia', rank: '5k', avatarUrl: face('female-10') },
        winner: 'white',
        result: 'White wins by resignation',
        boardSize: 9,
        handicap: 0,
        moveCount: game.record.moves.length,
        rules: 'Chinese',
        komi: '7.5',
        date: 'Jan 2, 2027',
      }}
    />
  )
}
