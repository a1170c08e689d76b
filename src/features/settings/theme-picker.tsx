import { Palette } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { AppCard } from '#ui/kit/card.tsx'
import { ChoiceChips } from '#ui/kit/fields/choice.tsx'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { settingsTexts } from './texts.ts'
import { type AppThemeStyle, themeStyleProvider, themeStyles } from './theme-style.ts'

/** Chooses the app's colours; they change at once. */
export const ThemePicker = observer(function ThemePicker() {
  const texts = useTexts()
  const { whiteTheme } = useOwnTexts(settingsTexts)
  const theme = useService(themeStyleProvider)
  const labels = { system: texts.system, blue: texts.blue, warm: texts.warm, white: whiteTheme, dark: texts.dark }
  return (
    <AppCard className="rounded-lg p-4" data-key="more.theme">
      <h2 className="flex items-center gap-2 pb-3 font-semibold">
        <Palette aria-hidden className="size-5 text-primary" />
        {texts.theme}
      </h2>
      <ChoiceChips
        label={texts.theme}
        value={theme.style}
        onValueChange={theme.setThemeStyle}
        choices={themeStyles.map((style) => ({ value: style, label: labels[style], icon: <Swatch style={style} /> }))}
      />
    </AppCard>
  )
})

/** A scheme's paper and ink; two papers for the one that follows the device. */
function Swatch({ style }: { style: AppThemeStyle }) {
  const isSystem = style === 'system'
  return (
    <span
      aria-hidden
      data-scheme={isSystem ? undefined : style}
      className="size-5 flex-none rounded-full border border-outline"
      style={{
        background: isSystem
          ? 'linear-gradient(135deg, #f5f9ff 50%, #202329 50%)'
          : 'linear-gradient(135deg, var(--page) 50%, var(--primary) 50%)',
      }}
    />
  )
}
