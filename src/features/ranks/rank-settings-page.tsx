import { observer } from 'mobx-react-lite'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { rankLabel } from './rank.ts'
import { RankPicker } from './rank-picker.tsx'
import { RankRoad } from './rank-road.tsx'
import { RankSettings } from './rank-settings.ts'
import { rankSetupServiceProvider } from './rank-setup.ts'

const RankSettingsPage = observer(function RankSettingsPage() {
  const texts = useTexts()
  const snackBars = useService(snackBarsProvider)
  const settings = useController(
    (get) => new RankSettings(get(sessionControllerProvider), get(rankSetupServiceProvider)),
  )
  const [ask, question] = useConfirm()
  const { state, selectedRank } = settings
  const { isRunning: submitting } = settings.submitting

  const submit = async () => {
    if (!selectedRank) return
    const isSure = await ask({
      title: texts.confirmRankChange,
      message: rankLabel(texts, selectedRank),
      confirmKey: 'rank.settings.confirm',
      dismissible: false,
    })
    const outcome = isSure && (await settings.submit())
    if (outcome) snackBars.show(outcome === 'changed' ? 'rankUpdated' : 'theRankChangeFailedTheLatest')
  }
  return (
    <Page title={texts.rankSettings} back="/more">
      {state ? (
        <>
          <AppCard className="pb-4">
            <div className="p-4 pb-0">
              <p className="text-muted">{texts.currentRank}</p>
              {state.currentRank ? (
                <p className="font-display text-3xl font-semibold">{rankLabel(texts, state.currentRank)}</p>
              ) : (
                <p>{texts.youHaventSetARankYet}</p>
              )}
            </div>
            {state.currentRank && (
              <div className="px-4 pt-3">
                <RankRoad rank={state.currentRank} />
              </div>
            )}
          </AppCard>
          <RankPicker
            data-key="rank.settings.selector"
            value={selectedRank}
            onValueChange={settings.select}
            disabled={submitting}
          />
          <Button wide data-key="rank.settings.submit" busy={submitting} disabled={!selectedRank} onClick={submit}>
            {texts.confirm}
          </Button>
        </>
      ) : settings.loading ? (
        <LoadingState />
      ) : (
        <ErrorState text={texts.rankSettingsAreTemporarilyUnavailable} onRetry={settings.load} />
      )}
      {question}
    </Page>
  )
})

export default RankSettingsPage
