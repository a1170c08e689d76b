import { Wifi } from 'lucide-react'
import { weightsFilesProvider } from '#core/engine/weights/weights-files.ts'
import { type SwitchProps, SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'

/** Whether what an engine plays with comes over Wi-Fi alone. */
export function WifiOnlySwitch(props: SwitchProps) {
  const texts = useTexts()
  return (
    <SwitchRow
      data-key="aiPractice.resources.wifiOnly"
      icon={<Wifi />}
      title={texts.downloadOnWiFiOnly}
      subtitle={texts.turningThisOffMayUseMobile}
      {...props}
    />
  )
}

/** The same where something waits for Wi-Fi: it comes once the player has turned this off. */
export function MobileDataSwitch({ onAllowed }: { onAllowed: () => void }) {
  const files = useService(weightsFilesProvider)
  return <WifiOnlySwitch checked onCheckedChange={() => void files.setWifiOnly(false).then(onAllowed)} />
}
