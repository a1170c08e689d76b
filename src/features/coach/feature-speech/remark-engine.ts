import { inTime } from '#core/alarm.ts'
import type { Get } from '#core/container.ts'
import { digestOf } from '#core/digest.ts'
import { contentLocaleOf } from '#core/l10n/locale.ts'
import type { Remark, SeenPosition } from '../speech/remark.ts'
import type { Speaker } from '../speech/scene-lines.ts'
import type { TextSequence } from '../speech/speech-controller.ts'
import { coachEvents } from '../speech/vocabulary.ts'
import { type FeatureSpeechPackageService, speechPackagesProvider } from './package-service.ts'
import { type PositionEvidence, positionEvidenceProvider } from './position-evidence.ts'
import { clearSelectionMemory, newSelectionMemory, recordSelection } from './selection.ts'
import type { SpeechScene } from './speech-context.ts'
import type { PackageHead } from './speech-desk.ts'
import { type FarDesk, speechDeskProvider } from './speech-worker.ts'

/** Whose game it is. */
export interface SpeechOwner {
  readonly scope: string
  readonly id: string
}

interface Services {
  readonly packages: Pick<
    FeatureSpeechPackageService,
    'activePackageFor' | 'isRevokedHash' | 'refreshFromManifest' | 'revocations'
  >
  readonly evidence: Pick<PositionEvidence, 'look'>
  readonly desk: FarDesk
  /** How strong the player is, from 0, 30 kyu, to 38, 9 dan; undefined while nobody knows. */
  readonly strengthIndex: () => number | undefined
}

const patience = 3000
const refreshPause = 60_000
const mostMoments = 256

/** Finds out, in one game or review, what a coach can say about the stones on the board, and what they have said. */
export class CoachRemarkEngine {
  private readonly memory = newSelectionMemory()
  private readonly moments = new Set<string>()
  /** The line of play, the coach and their language, to which all that is remembered belongs. */
  private place = ''
  private lastRemark = ''
  private count = 0

  constructor(
    readonly scene: SpeechScene,
    private readonly owner: SpeechOwner,
    private readonly services: Services,
  ) {}

  /** While somebody plays, the lines are kept up to date. */
  start() {
    const refresh = () => void this.services.packages.refreshFromManifest(this.scene)
    refresh()
    const timer = setInterval(refresh, refreshPause)
    return () => clearInterval(timer)
  }

  /** Something that was found may no longer be said. */
  get revocations() {
    return this.services.packages.revocations
  }

  /** Undefined when there is nothing to say, or it took too long to find out. */
  async evaluate(remark: Remark, seen: SeenPosition, speaker: Speaker): Promise<TextSequence | undefined> {
    const { packages } = this.services
    const active = packages.activePackageFor(this.scene)
    if (!active) return undefined
    this.moveTo(`${seen.branch}:${speaker.coach}:${speaker.locale}`)
    if (seen.once !== undefined && this.moments.has(seen.once)) return undefined
    const { contentSha256 } = active
    const generation = ++this.count
    const isValid = () => seen.isStillRelevant() && !packages.isRevokedHash(contentSha256)
    const looking = this.look(active, remark, seen, speaker)
    const found = await inTime(patience, looking).catch(() => undefined)
    if (!found?.stones.length || seen.excludedRules?.includes(found.ruleKey)) return undefined
    if (found.claim && (await seen.holds?.(found.claim, found.stones)) === false) return undefined
    if (!isValid() || generation !== this.count) return undefined
    const { ruleKey, speechKey, sentences, stones } = found
    const said = `${ruleKey}:${stones.map(({ column, row }) => `${column},${row}`).join(';')}`
    if (seen.once !== undefined && said === this.lastRemark) return undefined
    this.lastRemark = said
    if (seen.once !== undefined) this.remember(seen.once)
    recordSelection(this.memory, ruleKey, speechKey, seen.position.moves.length)
    return { sentences, stones, isValid }
  }

  private moveTo(place: string) {
    if (place === this.place) return
    this.place = place
    this.lastRemark = ''
    this.moments.clear()
    clearSelectionMemory(this.memory)
  }

  private remember(moment: string) {
    this.moments.add(moment)
    if (this.moments.size > mostMoments) this.moments.delete(this.moments.values().next().value!)
  }

  private async look(active: PackageHead, { id, event }: Remark, seen: SeenPosition, { coach, locale }: Speaker) {
    const { desk, evidence, strengthIndex } = this.services
    const { scope, id: recordId } = this.owner
    const { position, phase, intent, exposure, perspective, branch, near } = seen
    const question = {
      contentSha256: active.contentSha256,
      position,
      request: {
        accountKey: digestOf(scope),
        sessionKey: digestOf(recordId),
        recordKey: digestOf(recordId),
        recordRevision: 0,
        branchKey: digestOf(branch),
        generation: this.count,
        requestKey: digestOf(id),
        scene: this.scene,
        event: coachEvents[event].wireName,
        phase,
        intent,
        exposure,
        locale: contentLocaleOf(locale) === 'zhCn' ? 'zh-CN' : 'en',
        coachId: coach,
        perspective,
      },
    } as const
    if (!(await desk.mayAnswer(question))) return undefined
    const known = active.hasTechniques ? await evidence.look(position) : undefined
    const answer = { ...question, memory: this.memory, strengthIndex: strengthIndex(), evidence: known, near }
    const found = await desk.answer(answer)
    // After a moment with nothing to say, the last remark may be made once more.
    if (!found && question.request.generation === this.count) this.lastRemark = ''
    return found
  }
}

export const newCoachRemarkEngine = (
  get: Get,
  scene: SpeechScene,
  owner: SpeechOwner,
  strengthIndex: Services['strengthIndex'],
) =>
  new CoachRemarkEngine(scene, owner, {
    packages: get(speechPackagesProvider),
    evidence: get(positionEvidenceProvider),
    desk: get(speechDeskProvider),
    strengthIndex,
  })
