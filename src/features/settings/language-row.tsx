import { Languages } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { LanguageSetting } from '#core/l10n/locale.ts'
import { Task } from '#core/task.ts'
import { useController } from '#ui/controller.ts'
import { SelectRow } from '#ui/kit/fields/select-row.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { languagePreferenceProvider } from './language-preference.ts'
import { settingsTexts } from './texts.ts'

/** The language of the app: each name is written in its own language, so that everybody finds the way back. */
export const LanguageRow = observer(function LanguageRow() {
  const texts = useTexts()
  const preference = useService(languagePreferenceProvider)
  const snackBars = useService(snackBarsProvider)
  const changing = useController(() => new Task())

  const change = async (language: LanguageSetting) => {
    await changing.run(() => preference.setPreferredLanguage(language))
    if (changing.error !== undefined) snackBars.show(settingsTexts.languageNotChanged)
  }
  return (
    <SelectRow<LanguageSetting>
      data-key="settings.language"
      icon={<Languages />}
      title={texts.language}
      value={preference.language}
      onValueChange={change}
      disabled={changing.isRunning}
      choices={[
        { value: 'system', label: texts.useDeviceLanguage },
        { value: 'zh', label: texts.languageSimplifiedChinese },
        { value: 'zh_Hant', label: texts.languageTraditionalChinese },
        { value: 'en', label: texts.languageEnglish },
        { value: 'ja', label: texts.languageJapanese },
        { value: 'ko', label: texts.languageKorean },
      ]}
    />
  )
})
