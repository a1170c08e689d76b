import { readFileSync } from 'node:fs'
import { Events } from '#core/events.ts'
import { CoachRemarkEngine } from './remark-engine.ts'
import type { SpeechScene } from './speech-context.ts'
import { type FoundSpeech, SpeechDesk } from './speech-desk.ts'
import type { FarDesk } from './speech-worker.ts'

/** A desk that answers without a worker. */
export function nearDesk(desk = new SpeechDesk()): FarDesk {
  return {
    read: async (text) => desk.read(text),
    mayAnswer: async (question) => desk.mayAnswer(question),
    answer: async (question) => desk.answer(question),
  }
}

/** An engine with the app's own lines, and no server. `onFound` hears what it found for each question. */
export function testRemarkEngine(
  scene: SpeechScene,
  strength?: number,
  onFound: (speech: FoundSpeech | undefined) => void = () => {},
) {
  const desk = new SpeechDesk()
  const near = nearDesk(desk)
  const head = desk.read(readFileSync('public/assets/coach/feature_speech.json', 'utf8'))
  const revocations = new Events<void>()
  const revoked = new Set<string>()
  const engine = new CoachRemarkEngine(
    scene,
    { scope: 'user:mei', id: 'game' },
    {
      packages: {
        activePackageFor: () => head,
        isRevokedHash: (contentSha256) => revoked.has(contentSha256),
        refreshFromManifest: async () => {},
        revocations,
      },
      evidence: { look: async () => undefined },
      desk: {
        ...near,
        answer: async (question) => {
          const found = await near.answer(question)
          onFound(found)
          return found
        },
      },
      strengthIndex: () => strength,
    },
  )
  const revoke = () => {
    revoked.add(head.contentSha256)
    revocations.emit()
  }
  return { engine, revoke }
}
