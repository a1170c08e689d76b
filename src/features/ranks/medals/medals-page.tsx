import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useService } from '#ui/services.ts'
import { newestNewMedalCategory, shelvesFor } from './medal.ts'
import { medalsProvider } from './medals.ts'
import { MedalsScreen } from './medals-screen.tsx'

interface MedalsPageProps {
  /** The shelf to begin with. */
  readonly category?: string | undefined
}

export default observer(function MedalsPage({ category }: MedalsPageProps) {
  const medals = useService(medalsProvider)
  const { viewer } = useService(sessionControllerProvider)
  useEffect(() => void medals.refresh(true), [medals])
  const { snapshot, loading, stale } = medals
  const shelves = shelvesFor(snapshot?.medals ?? [])
  const first =
    shelves.find((shelf) => shelf === category) ?? (snapshot && newestNewMedalCategory(snapshot.medals)) ?? shelves[0]!
  return (
    <MedalsScreen
      // Which shelf is newest is known with the first answer.
      key={snapshot ? 'there' : 'loading'}
      {...{ snapshot, loading, stale }}
      isGuest={!viewer}
      category={first}
      onRefresh={() => void medals.refresh()}
      onRetry={() => void medals.refresh(true)}
      onOpen={(medal) => void medals.acknowledge([medal])}
    />
  )
})
