import { useEffect, useState } from 'react'
import { Container } from '#core/container.ts'
import { KatagoUnavailableException } from '#core/engine/exceptions.ts'
import { type OfflineEngines, offlineEnginesProvider } from '#core/engine/offline-engines.ts'
import { OfflineWeightException } from '#core/engine/weights/failure.ts'
import { defaultOfflineAiGrades } from '#core/engine/weights/grades.ts'
import { filesProvider, memoryFiles } from '#core/platform/files.ts'
import { CoachGameScreen } from '#features/local-play/teaching/coach-game-screen.tsx'
import { coachGameServiceProvider, guestCoachGameService } from '#features/local-play/teaching/coach-game-service.ts'
import { CoachGameSetup } from '#features/local-play/teaching/coach-game-setup.ts'
import { teachingJournalProvider } from '#features/local-play/teaching/teaching-journal.ts'
import { SnackBarHost } from '#ui/kit/overlay/snack-bar-host.tsx'
import { Stage } from './stage.tsx'

const scope = 'guest:dev'
const size = Number(new URLSearchParams(location.search).get('size') ?? 9)

/** A device without an engine; with "&weights" one that has none because its files are still to come. */
function makeContainer() {
  const cause = location.search.includes('weights') ? new OfflineWeightException('network', 'No route') : undefined
  const findGrade = () => Promise.reject(new KatagoUnavailableException('There is none', { cause }))
  return new Container()
    .set(filesProvider, memoryFiles())
    .set(coachGameServiceProvider, guestCoachGameService)
    .set(offlineEnginesProvider, { findGrade } as unknown as OfflineEngines)
}

/** "?coach-game": a game that goes on without an engine; with "&size=13" on a board where a tap only chooses a point. */
export default function CoachGamePage() {
  const [container] = useState(makeContainer)
  const [game, setGame] = useState<string>()
  useEffect(() => {
    const setup = new CoachGameSetup(scope, {
      journal: container.get(teachingJournalProvider),
      service: guestCoachGameService,
      weights: { loadOfflineAiGradeTable: async () => defaultOfflineAiGrades },
    })
    setup.choose({ playsWithoutEngine: true })
    void setup.begin('spark').then(async (id) => {
      const journal = container.get(teachingJournalProvider)
      const record = id && (await journal.findTeachingRecord(scope, id))
      if (record) await journal.commitTeachingRecord({ ...record, settings: { ...record.settings, size } })
      setGame(id)
    })
  }, [container])
  return (
    <Stage container={container}>
      {game && <CoachGameScreen scope={scope} id={game} />}
      <SnackBarHost />
    </Stage>
  )
}
