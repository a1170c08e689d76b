import { type CourseContentLocale, courseContentLocales } from '#core/l10n/locale.ts'
import { speakersOf } from '../coaches/coaches.ts'
import { recordingOf } from '../coaches/voices.ts'
import type { Segment } from './content.ts'

interface Frame {
  readonly narration?: Readonly<Record<string, string>>
}

interface Encounter {
  readonly branches: readonly { readonly frames: readonly Frame[] }[]
}

/** Where a step uses a recording. */
export interface MediaUse {
  readonly assetKey: string
  readonly role: 'narration' | 'question' | 'correct'
  readonly beatKey?: string | undefined
}

/** The recordings of what is said in some steps, by everybody who speaks the language. */
export class Narration {
  private readonly assets = new Map<string, object>()

  constructor(
    private readonly locale: CourseContentLocale,
    private readonly find = recordingOf,
  ) {}

  get media() {
    return [...this.assets.values()]
  }

  /** The steps with what is heard in them. */
  of(steps: readonly Segment[]): readonly Segment[] {
    return steps.map((step) => {
      const { body, correctText, question, boardSequence, encounterJson, variations } = step
      const { beats = [] } = boardSequence ?? {}
      const fight = encounterJson === undefined ? undefined : this.ofFight(JSON.parse(encounterJson))
      const media = [
        ...beats.flatMap(({ key, narration }) => this.use('narration', narration, key)),
        ...(question || beats.length > 0 ? [] : this.use('narration', body)),
        ...this.use('question', question?.prompt),
        ...this.use('correct', correctText),
        ...(fight?.media ?? []),
      ]
      return {
        ...step,
        media,
        ...(fight && { encounterJson: JSON.stringify(fight.encounter) }),
        ...(variations && { variations: this.of(variations) }),
      }
    })
  }

  /** Each frame of a fight is a beat, named after what is said to it. */
  private ofFight(encounter: Encounter) {
    const { tag } = courseContentLocales[this.locale]
    const media: MediaUse[] = []
    const withBeat = (frame: Frame) => {
      const [use] = this.use('narration', frame.narration?.[tag])
      if (!use) return frame
      media.push({ ...use, beatKey: use.assetKey })
      return { ...frame, beatId: use.assetKey }
    }
    const branches = encounter.branches.map((branch) => ({ ...branch, frames: branch.frames.map(withBeat) }))
    return { encounter: { ...encounter, branches }, media }
  }

  private use(role: MediaUse['role'], text = '', beatKey?: string): readonly MediaUse[] {
    const { wireValue } = courseContentLocales[this.locale]
    const variants = speakersOf(wireValue).flatMap(({ slug, voice }) => {
      const recording = this.find(slug, text)
      return recording ? [{ ...recording, key: slug, locale: wireValue, coachKey: slug, voice: voice.voiceId }] : []
    })
    if (variants.length === 0) return []
    const key = variants[0]!.hash
    this.assets.set(key, { key, type: 'audio', variants })
    return [{ assetKey: key, role, beatKey }]
  }
}
