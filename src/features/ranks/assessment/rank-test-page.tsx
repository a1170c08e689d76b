import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { type AssessmentChallenge, type AssessmentOpponent, canStartAssessmentChallenge } from './assessment.ts'
import { type AssessmentGame, rankAssessmentServiceProvider } from './assessment-service.ts'
import { AssessmentHistorySheet, ChallengeDialog } from './challenge-dialogs.tsx'
import { ChallengeStart } from './challenge-start.ts'
import { RankTestView } from './rank-test-view.tsx'

const keyOf = ({ id }: AssessmentChallenge) => id

export default observer(function RankTestPage() {
  const navigation = useNavigation()
  const snackBars = useService(snackBarsProvider)
  const service = useService(rankAssessmentServiceProvider)
  const challenges = useController((get) => new ChallengeStart(get(rankAssessmentServiceProvider)))
  const [showDan, setShowDan] = useState(false)
  const [chosen, setChosen] = useState<AssessmentOpponent>()
  const [isAsked, setAsked] = useState(false)
  const [showsHistory, setShowsHistory] = useState(false)
  const catalog = useAnswer(['assessment'], () => service.catalog())
  const list = usePagedList({
    key: ['assessment', 'challenges'],
    load: (after: string | undefined) => service.challenges(after),
    keyOf,
    enabled: showsHistory,
  })

  const openGame = ({ roomId, boardSize }: AssessmentGame) =>
    navigation.push(`/play/${encodeURIComponent(roomId)}?ai=1&size=${boardSize}`)

  const challenge = (opponent: AssessmentOpponent) => {
    if (opponent.outcomeState === 'IN_PROGRESS') {
      if (opponent.currentGame) openGame(opponent.currentGame)
    } else if (canStartAssessmentChallenge(opponent) && !challenges.starting.isRunning) {
      setChosen(opponent)
      setAsked(true)
    }
  }
  const start = async ({ id }: AssessmentOpponent) => {
    setAsked(false)
    const game = await challenges.begin(id)
    if (game) openGame(game)
    else if (challenges.starting.error !== undefined) {
      snackBars.show('theChallengeCouldNotBeStarted')
      void catalog.refresh()
    }
  }
  return (
    <>
      <RankTestView
        catalog={catalog}
        showDan={showDan}
        onShowDan={setShowDan}
        startingOpponentId={challenges.starting.running}
        onChallenge={challenge}
        onHistory={() => setShowsHistory(true)}
      />
      {chosen && (
        <ChallengeDialog
          opponent={chosen}
          open={isAsked}
          onClose={() => setAsked(false)}
          onConfirm={() => void start(chosen)}
        />
      )}
      <AssessmentHistorySheet open={showsHistory} onClose={() => setShowsHistory(false)} list={list} />
    </>
  )
})
