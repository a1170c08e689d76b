import { observer } from 'mobx-react-lite'
import { Task } from '#core/task.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { playStyleServiceProvider } from './play-style-service.ts'
import { PlayStyleView } from './play-style-view.tsx'
import { styleTexts } from './texts.ts'

export default observer(function PlayStylePage() {
  const service = useService(playStyleServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const profile = useAnswer(['play-style'], () => service.mine())
  const saving = useController(() => new Task())
  const share = async (allowForOthers: boolean) => {
    const isDone = await saving.run(async () => {
      await service.share(allowForOthers)
      await profile.refresh()
    })
    if (!isDone && saving.error !== undefined) snackBars.show(styleTexts.couldNotSave)
  }
  return (
    <PlayStyleView
      profile={profile}
      saving={saving.isRunning}
      onShare={(allowForOthers) => void share(allowForOthers)}
    />
  )
})
