import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { shareSheetProvider } from '#core/platform/share.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { Task } from '#core/task.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { pictureOf } from '#ui/kit/picture/picture.ts'
import { useNavigation } from '#ui/navigation.ts'
import { usePageElement, usePageInSight } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { goldRewardsProvider } from '../gold-rewards.ts'
import type { Milestone } from '../gold-service.ts'
import { MilestoneCelebrationPage } from './milestone-view.tsx'

/** Congratulates on so many days in a row; the card can be shared. */
const MilestonePage = observer(function MilestonePage({ milestone }: { milestone: Milestone }) {
  const navigation = useNavigation()
  const sounds = useService(soundEffectsProvider)
  const shareSheet = useService(shareSheetProvider)
  const snackBars = useService(snackBarsProvider)
  const sharing = useController(() => new Task())
  useCelebrated(milestone)

  const share = async (card: HTMLElement) => {
    await sharing.run(async () => {
      const file = new File([await pictureOf(card, 2)], 'learning-streak.png', { type: 'image/png' })
      if ((await shareSheet.share({ files: [file] })) === 'failed') throw new Error('Nothing takes the picture')
    })
    if (sharing.error !== undefined) snackBars.show('somethingWentWrongTryAgainLater')
  }
  return (
    <MilestoneCelebrationPage
      milestone={milestone.days}
      granted={milestone.granted}
      sharing={sharing.isRunning}
      onShare={(card) => void share(card)}
      onClose={() => navigation.back('/home')}
      onStone={() => void sounds.play('stonePlace')}
    />
  )
})

/** It counts as shown once the page has come in and lies on top; closed before that, it comes again. */
function useCelebrated(milestone: Milestone) {
  const rewards = useService(goldRewardsProvider)
  const page = usePageElement()
  const isInSight = usePageInSight()
  const isPresented = useRef(false)
  useEffect(() => {
    if (!isInSight || isPresented.current) return
    let isOver = false
    const watch = async () => {
      const frame = page?.closest('.page-frame')
      await Promise.allSettled((frame?.getAnimations() ?? []).map(({ finished }) => finished))
      requestAnimationFrame(() => {
        if (isOver) return
        isPresented.current = true
        void rewards.presented(milestone)
      })
    }
    void watch()
    return () => {
      isOver = true
    }
  }, [milestone, rewards, page, isInSight])
  useEffect(
    () => () => {
      if (!isPresented.current) rewards.missed()
    },
    [rewards],
  )
}

export default MilestonePage
