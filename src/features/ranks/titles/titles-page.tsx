import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { Task } from '#core/task.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { TitlesScreen } from './titles-screen.tsx'
import { titlesServiceProvider } from './titles-service.ts'

export default observer(function TitlesPage() {
  const service = useService(titlesServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const titles = useAnswer(['titles'], () => service.mine())
  const wearing = useController(() => new Task())
  const told = useRef(new Set<string>())

  const unseen = titles.data?.unseenAwardIds
  useEffect(() => {
    const news = unseen?.filter((id) => !told.current.has(id)) ?? []
    for (const id of news) told.current.add(id)
    if (news.length > 0) void service.acknowledge(news).catch(() => {})
  }, [unseen, service])

  const wear = async (awardId: string | undefined) => {
    await wearing.run(() => service.wear(awardId))
    if (wearing.error !== undefined) snackBars.show('somethingWentWrongTryAgainLater')
  }
  return <TitlesScreen titles={titles} busy={wearing.isRunning} onWear={(awardId) => void wear(awardId)} />
})
