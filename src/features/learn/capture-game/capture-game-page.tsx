import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { learnRepositoryProvider } from '#features/lessons/data/learn-repository.ts'
import { useController } from '#ui/controller.ts'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { useHoldBack, useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { CaptureGameView } from './capture-game-view.tsx'
import { CaptureMatch } from './capture-match.ts'

interface CaptureGamePageProps {
  /** The lesson that this game completes. */
  readonly slug: string
}

export default observer(function CaptureGamePage({ slug }: CaptureGamePageProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const [ask, question] = useConfirm()
  const match = useController((get) => {
    const learn = get(learnRepositoryProvider)
    return new CaptureMatch(async () => {
      const completion = await learn.complete({ slug, lastStep: 0 })
      // Without an answer it waits on the device for the network, and is not lost.
      return completion === undefined || completion.state === 'COMPLETED'
    })
  }, slug)
  const { position, save } = match
  const { isGoingOn, ...shown } = position

  const isSaving = save === 'saving'
  const [isLeaving, setLeaving] = useState(false)
  const leave = () => {
    match.showResult(false)
    setLeaving(true)
  }
  const requestLeave = async () => {
    if (isSaving) return
    const isSure =
      !isGoingOn ||
      (await ask({
        title: texts.captureGameLeaveAsk,
        message: texts.thisGameIsntFinishedAndWont,
        confirm: texts.leave,
      }))
    if (isSure) leave()
  }
  useHoldBack(!isLeaving && (isGoingOn || isSaving), requestLeave)
  // Only once nothing holds the page any more.
  useEffect(() => {
    if (isLeaving) navigation.back('/learn')
  }, [isLeaving, navigation])
  return (
    <>
      <CaptureGameView
        {...shown}
        captureGoal={match.captureGoal}
        playerColour={match.playerColour}
        aiThinking={match.aiThinking}
        notice={match.notice}
        result={match.result}
        resultShown={match.resultShown}
        save={save}
        onTap={match.play}
        onRestart={match.restart}
        onRetrySave={match.keepCompletion}
        onShowResult={match.showResult}
        onRequestLeave={requestLeave}
        onLeave={leave}
      />
      {question}
    </>
  )
})
