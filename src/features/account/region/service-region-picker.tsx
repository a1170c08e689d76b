import { observer } from 'mobx-react-lite'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { regionServiceProvider } from '#core/net/regions.ts'
import { SelectRow } from '#ui/kit/fields/select-row.tsx'
import { ListGroup } from '#ui/kit/list.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { regionName } from './region-name.ts'

/** Where the new account is to live; nothing shows where there is no choice. */
export const ServiceRegionPicker = observer(function ServiceRegionPicker({ disabled }: { disabled: boolean }) {
  const texts = useTexts()
  const home = useService(currentRegionEndpoints)
  const { knownRegionCandidates: regions } = useService(regionServiceProvider)
  if (regions.length < 2) return null
  return (
    <ListGroup note={texts.yourAccountAndDataLiveInThe}>
      <SelectRow
        data-key="register.region"
        title={texts.serviceRegion}
        disabled={disabled}
        choices={regions.map(({ id }) => ({ value: id, label: regionName(id, texts) }))}
        value={home.value.id}
        onValueChange={(id) => void home.apply(regions.find((region) => region.id === id)!)}
      />
    </ListGroup>
  )
})
