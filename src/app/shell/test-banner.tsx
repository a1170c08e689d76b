import { observer } from 'mobx-react-lite'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { environmentOfUrl } from '#core/net/hosts.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'

/** Tells a test service from the real one. */
export const TestBanner = observer(function TestBanner() {
  const texts = useTexts()
  const { apiOrigin } = useService(currentRegionEndpoints).value
  return (
    environmentOfUrl(apiOrigin) === 'test' && (
      <div data-key="test_banner" className="test-banner">
        <span>{texts.test}</span>
      </div>
    )
  )
})
