import { Globe, RefreshCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { regionServiceProvider } from '#core/net/regions.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { RegionLatencies } from './region-latencies.ts'
import { regionName } from './region-name.ts'

/** Where the account could live, and how far that is from here. */
const ServiceRegionPage = observer(function ServiceRegionPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const regions = useService(regionServiceProvider)
  const current = useService(currentRegionEndpoints).value
  const [latencies] = useState(() => new RegionLatencies(regions))
  useEffect(() => latencies.start(), [latencies])

  return (
    <Page
      title={texts.serviceRegion}
      back="/more"
      actions={
        <IconButton label={texts.measureAgain} disabled={latencies.isMeasuring} onClick={latencies.measure}>
          <RefreshCw className={latencies.isMeasuring ? 'animate-spin motion-reduce:animate-none' : ''} />
        </IconButton>
      }
    >
      <p className="text-muted">{texts.yourAccountAndDataLiveInOne}</p>
      {regions.knownRegionCandidates.map((region) => {
        const isCurrent = region.id === current.id
        const name = regionName(region.id, texts)
        return (
          <AppCard key={region.id} data-key={`service_region.${region.id}`}>
            <ListRow
              className="min-h-18"
              icon={<Globe className={isCurrent ? '' : 'text-muted'} />}
              title={
                <>
                  <span className="font-semibold">{name}</span>{' '}
                  {name !== region.id && <span className="text-sm text-muted">{region.id}</span>}
                </>
              }
              subtitle={<span className="tabular-nums">{latencyText(latencies.times, region.id, texts)}</span>}
              end={
                isCurrent ? (
                  <span className="flex-none px-2 text-sm font-semibold text-primary">{texts.currentRegion}</span>
                ) : (
                  <Button
                    kind="soft"
                    size="small"
                    className="flex-none"
                    aria-label={`${texts.moveHere} · ${name}`}
                    data-key={`service_region.change.${region.id}`}
                    onClick={() => navigation.push('/settings/region/transfer', region)}
                  >
                    {texts.moveHere}
                  </Button>
                )
              }
            />
          </AppCard>
        )
      })}
    </Page>
  )
})

export default ServiceRegionPage

function latencyText(times: RegionLatencies['times'], id: string, texts: AppLocalizations): string {
  if (!times.has(id)) return texts.measuring
  const time = times.get(id)
  return time === undefined ? texts.unreachable : texts.xMs(Math.trunc(time))
}
