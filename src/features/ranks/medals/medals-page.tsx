import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { useService } from '#ui/services.ts'
import { type MedalCategory, medalCategories, newestNewMedalCategory } from './medal.ts'
import { medalsProvider } from './medals.ts'
import { MedalsScreen } from './medals-screen.tsx'

interface MedalsPageProps {
  /** The shelf to begin with. */
  readonly category?: string | undefined
}

export default observer(function MedalsPage({ category }: MedalsPageProps) {
  const medals = useService(medalsProvider)
  useEffect(() => void medals.refresh(true), [medals])
  const { snapshot, loading, stale } = medals
  const first: MedalCategory =
    medalCategories.find((known) => known === category) ??
    (snapshot && newestNewMedalCategory(snapshot.medals)) ??
    medalCategories[0]
  return (
    <MedalsScreen
      // Which shelf is newest is known with the first answer.
      key={snapshot ? 'there' : 'loading'}
      {...{ snapshot, loading, stale }}
      category={first}
      onRefresh={() => void medals.refresh()}
      onRetry={() => void medals.refresh(true)}
      onOpen={(medal) => void medals.acknowledge([medal])}
    />
  )
})
