import { CircleAlert, CircleCheckBig, CloudDownload, Download, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { installedModelsProvider } from '#core/engine/practice/installed-models.ts'
import { practiceResourcesProvider } from '#core/engine/practice/resources.ts'
import { weightsCatalogueProvider } from '#core/engine/weights/catalogue.ts'
import { weightsFilesProvider } from '#core/engine/weights/weights-files.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import { AiResources, byteSizeText } from './ai-resources.ts'
import { settingsTexts } from './texts.ts'
import { WifiOnlySwitch } from './wifi-only-switch.tsx'

const AiResourcesPage = observer(function AiResourcesPage() {
  const texts = useTexts()
  const own = useOwnTexts(settingsTexts)
  const say = useSay()
  const { viewer } = useService(sessionControllerProvider)
  const resources = useController(
    (get) =>
      new AiResources(
        get(weightsCatalogueProvider),
        get(weightsFilesProvider),
        get(practiceResourcesProvider),
        get(installedModelsProvider),
      ),
  )
  const { stored, work, failure, isAutomatic } = resources
  const count = stored?.count ?? 0
  return (
    <Page title={texts.smartGameResources} back="/settings/preferences" className="gap-6">
      <ListGroup>
        <SwitchRow
          data-key="aiPractice.resources.auto"
          icon={<CloudDownload />}
          title={texts.prepareResourcesAutomatically}
          subtitle={texts.checkTheSignedPolicyAndPrepare}
          checked={isAutomatic}
          disabled={work.isRunning}
          onCheckedChange={resources.setAutomatic}
        />
        <WifiOnlySwitch
          checked={resources.isWifiOnly}
          disabled={work.isRunning}
          onCheckedChange={resources.setWifiOnly}
        />
      </ListGroup>
      <ListGroup>
        <ListRow
          data-key="aiPractice.resources.status"
          icon={
            work.isRunning || !stored ? (
              <StonesTurning className="text-2xl" />
            ) : failure ? (
              <CircleAlert className="text-red" />
            ) : count > 0 ? (
              <CircleCheckBig className="text-green" />
            ) : (
              <CloudDownload className="text-muted" />
            )
          }
          title={
            failure
              ? texts.resourcePreparationIsUnavailable
              : count > 0
                ? texts.resourcesReady
                : stored
                  ? texts.noResourcesAreReady
                  : texts.loading
          }
          subtitle={
            <>
              {failure && <span className="mb-2 block text-ink">{say(failure)}</span>}
              {stored && `${count} · ${byteSizeText(stored.bytes)}`}
              <br />
              {own.engineFilesNote}
            </>
          }
        />
      </ListGroup>
      <div className="flex flex-wrap gap-x-3 gap-y-2">
        <Button
          data-key="aiPractice.resources.prepare"
          className="grow"
          icon={<Download />}
          busy={work.running === 'fetch'}
          disabled={!viewer || work.isRunning}
          onClick={() => viewer && resources.fetchNow(viewer.id)}
        >
          {texts.checkNow}
        </Button>
        <Button
          kind="secondary"
          data-key="aiPractice.resources.cleanup"
          className="grow"
          icon={<Trash2 />}
          disabled={work.isRunning}
          onClick={resources.remove}
        >
          {isAutomatic ? texts.cleanUpOldResources : own.removeFromDevice}
        </Button>
      </div>
    </Page>
  )
})

export default AiResourcesPage
