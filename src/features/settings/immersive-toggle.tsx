import { Maximize, Minimize } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { deviceScreenProvider } from '#core/platform/screen.ts'
import { IconButton } from '#ui/kit/button.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { immersiveModeProvider } from './immersive-mode.ts'

/** For the app bar of a board: gives it the whole screen, or brings the system's bars back. */
export const ImmersiveToggleButton = observer(function ImmersiveToggleButton() {
  const texts = useTexts()
  const { hasSystemBars } = useService(deviceScreenProvider)
  const immersive = useService(immersiveModeProvider)
  const isOn = immersive.isOnForShape
  if (!hasSystemBars) return null
  return (
    <IconButton
      data-key="board.immersive_toggle"
      label={isOn ? texts.exit : texts.fullscreen}
      onClick={immersive.toggleForCurrentShape}
    >
      {isOn ? <Minimize /> : <Maximize />}
    </IconButton>
  )
})
