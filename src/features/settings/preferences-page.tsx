import { BellRing, Bot, Box, ChartPie, Flag, ScrollText, ShieldCheck } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { defaultKomiFor, type GameRulePreference, gameRulePreferences, ruleForPreference } from '#core/go/rules.ts'
import { ruleNames, rulesOfLocale } from '#core/l10n/rule-names.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { isPushAuthorized } from '#core/platform/push.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useController } from '#ui/controller.ts'
import { SelectRow } from '#ui/kit/fields/select-row.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useReconnection } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { boardAppearanceProvider } from './board-appearance.ts'
import { diagnosticsProvider } from './diagnostics.ts'
import { LanguageRow } from './language-row.tsx'
import { type PushRegistration, pushRegistrationProvider } from './push-registration.ts'
import { RuleChoice } from './rule-choice.ts'

const PreferencesPage = observer(function PreferencesPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const board = useService(boardAppearanceProvider)
  const diagnostics = useService(diagnosticsProvider)
  return (
    <Page title={texts.settings} back="/more" className="gap-6" data-key="settings.preferences">
      <ListGroup className="settings-group" title={texts.settingsNotifications}>
        <NotificationsRow />
      </ListGroup>
      <ListGroup className="settings-group" title={texts.languagePreference}>
        <LanguageRow />
      </ListGroup>
      <ListGroup className="settings-group" title={texts.gamePreferences} note={texts.rulesAreAPreferenceAfterRank}>
        <SwitchRow
          data-key="settings.board_3d"
          icon={<Box />}
          title={texts.n3dEffect}
          subtitle={texts.perspectiveBoardShadedStonesAnd3d}
          checked={board.appearance.board3d}
          onCheckedChange={(board3d) => void board.updateBoardAppearance({ board3d })}
        />
        <RulesRow />
        {viewer && (
          <ListRow
            data-key="settings.play_style"
            icon={<ChartPie />}
            title={texts.myStyle}
            onClick={() => navigation.push('/settings/play-style')}
          />
        )}
        <ListRow
          data-key="settings.ai_resources"
          icon={<Bot />}
          title={texts.smartGameResources}
          onClick={() => navigation.push('/settings/ai-resources')}
        />
      </ListGroup>
      <ListGroup className="settings-group" title={texts.reportAProblem}>
        <SwitchRow
          data-key="settings.diagnostics"
          icon={<ShieldCheck />}
          title={texts.sendDiagnosticData}
          subtitle={texts.sendRedactedTechnicalDetailsWhenThe}
          checked={diagnostics.diagnosticsEnabled}
          onCheckedChange={(isOn) => void diagnostics.setDiagnosticsEnabled(isOn)}
        />
        <ListRow
          data-key="settings.report_error"
          icon={<Flag />}
          title={texts.reportAProblem}
          onClick={() => navigation.push('/settings/report-error')}
        />
      </ListGroup>
    </Page>
  )
})

function notificationState({ state, isRegistered }: PushRegistration): PlainTextId {
  if (!state) return 'checkingNotificationPermission'
  if (!state.supported) return 'notificationsArentAvailableInThisBuild'
  if (isRegistered) return 'systemNotificationsAllowedPushRegistered'
  return isPushAuthorized(state) ? 'notificationsAllowedByTheSystem' : 'notificationsBlockedByTheSystem'
}

const NotificationsRow = observer(function NotificationsRow() {
  const texts = useTexts()
  const push = useService(pushRegistrationProvider)
  const { viewer } = useService(sessionControllerProvider)
  const isSignedIn = viewer !== undefined
  useEffect(() => void push.setActive(isSignedIn), [push, isSignedIn])
  const canAsk = !push.isSyncing && push.state?.supported
  return (
    <ListRow
      data-key="settings.notifications"
      icon={<BellRing />}
      title={texts.systemNotificationSettings}
      subtitle={texts[notificationState(push)]}
      onClick={canAsk ? () => void push.requestPermission() : undefined}
    />
  )
})

const RulesRow = observer(function RulesRow() {
  const texts = useTexts()
  const locale = useAppLocale()
  const { viewer } = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  const choice = useController((get) => new RuleChoice(get(apiClientProvider)))
  const isSignedIn = viewer !== undefined
  useEffect(() => {
    if (isSignedIn) void choice.load()
  }, [choice, isSignedIn])
  useReconnection(() => {
    if (isSignedIn && !choice.isKnown) void choice.load()
  })

  const inForce = ruleForPreference(choice.preference) ?? rulesOfLocale(locale)
  const komi = (rule: typeof inForce) => defaultKomiFor(rule).toFixed(1)
  const label = (preference: GameRulePreference) => {
    const rule = ruleForPreference(preference)
    return rule ? `${texts[ruleNames[rule]]} · ${komi(rule)}` : texts.followCurrentLanguageAuto
  }
  return (
    <SelectRow<GameRulePreference>
      data-key="settings.rule_preference"
      icon={<ScrollText />}
      title={texts.defaultGameRules}
      subtitle={texts.rulesInForce(texts[ruleNames[inForce]], defaultKomiFor(inForce))}
      value={choice.preference}
      choices={gameRulePreferences.map((preference) => ({ value: preference, label: label(preference) }))}
      disabled={choice.saving.isRunning}
      onValueChange={async (preference) => {
        // A guest's choice just goes back to what it was.
        if (!(await choice.choose(preference)) && isSignedIn) snackBars.show('unableToSaveSettingsRefreshAnd')
      }}
    />
  )
})

export default PreferencesPage
