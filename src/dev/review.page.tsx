import { useState } from 'react'
import { Container } from '#core/container.ts'
import { useShareReview } from '#features/records/share-review.tsx'
import { type AnalysisJob, type GameAnalyses, gameAnalysesProvider } from '#features/review/analysis-service.ts'
import { type ReviewShelf, readReview, writeReview } from '#features/review/kept-review.ts'
import { ReviewPage } from '#features/review/workspace/review-page.tsx'
import { beginnersGame } from './people/beginners-game.ts'
import { asked } from './people/people.ts'
import { Stage } from './stage.tsx'

const records = import.meta.glob<string>('../core/go/fixtures/records/*.sgf', { query: '?raw', import: 'default' })

const number = asked.get('game')
const server = asked.get('server')

/** This device judges the game once for each tab. */
const shelf: ReviewShelf = {
  async read() {
    const text = sessionStorage.getItem(`review ${number}`)
    return text === null ? undefined : readReview(text)
  },
  write: async (review) => sessionStorage.setItem(`review ${number}`, writeReview(review)),
}

const job: AnalysisJob = { id: 'job', status: 'running', progress: 37 }
/** What the first servers found with a few looks: no coach leads through it. */
const quickJob: AnalysisJob = {
  id: 'job',
  status: 'succeeded',
  progress: 100,
  result: {
    gameRecordId: 'development',
    resultSummary: 'W+R',
    finalWinrateBlack: 0.04,
    finalScoreLeadBlack: -31.5,
    winrateCurve: [
      [0, 0.46],
      [8, 0.41],
      [12, 0.38],
      [13, 0.12],
      [32, 0.04],
    ].map(([moveNumber = 0, winrateBlack]) => ({ moveNumber, winrateBlack })),
    keyMoves: [
      {
        moveNumber: 13,
        color: 'BLACK',
        row: 2,
        col: 3,
        pass: false,
        severity: 'blunder',
        candidates: [],
        punishLine: [],
      },
    ],
    cached: true,
    specKey: 'quick-v1',
    resultSchemaVersion: 1,
    intervalSwings: [{ fromMoveNumber: 13, toMoveNumber: 32 }],
  },
}
const jobs: Readonly<Record<string, AnalysisJob>> = { running: job, old: quickJob }
const hasModes = server !== 'silent'
const analyses: Partial<GameAnalyses> = {
  hasModes,
  findModes: async () => (hasModes ? ['full'] : []),
  find: async () => jobs[server ?? ''],
  fetch: async () => job,
  async request() {
    const code = server === 'quota' ? 'RESOURCE_QUOTA_EXHAUSTED' : 'ANALYSIS_CONCURRENCY_LIMIT'
    throw Object.assign(new Error('Refused'), { code })
  },
}
const container = new Container().set(gameAnalysesProvider, analyses as GameAnalyses)

/**
 * A finished game under review: "?review" a beginner's, "&game=007" one of strong players, "&test" one that only measured
 * somebody's strength. This device judges it, unless "&server=" says what a server does: "quota" and "busy" refuse, one is
 * "running", one is "old" and looks at a few moves only, and one is "silent" about what it can do for a game from elsewhere.
 * With "&rejudge" it can be judged anew.
 */
export default function ReviewStage() {
  return (
    <Stage container={container}>
      <Review />
    </Stage>
  )
}

function Review() {
  const [share, shareView] = useShareReview()
  const [load] = useState(() => async () => ({
    id: 'development',
    sgf: number ? await records[`../core/go/fixtures/records/game-${number}.sgf`]!() : beginnersGame,
    names: { black: 'Takeo', white: 'Mia' },
    result: number ? undefined : 'W+R',
    viewer: number ? undefined : ('black' as const),
    source: server === 'silent' ? 'UPLOAD' : undefined,
    isAssessment: asked.has('test'),
  }))
  return (
    <>
      <ReviewPage
        load={load}
        isKept={server !== null || asked.has('test')}
        shelf={() => shelf}
        onShare={share}
        canRejudge={asked.has('rejudge')}
      />
      {shareView}
    </>
  )
}
