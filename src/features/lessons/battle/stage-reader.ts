import { clamp } from '#core/clamp.ts'
import { boardGroups } from '#core/go/board-groups.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty, jsonMapsIn, textForm, trimmedText } from '#core/json.ts'
import { type AppUiLocale, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import {
  contentLanguageOf,
  type LessonContent,
  type LessonMediaVariant,
  type LessonSegment,
  textIn,
} from '../content/lesson.ts'
import { StageMediaLibrary } from '../content/stage-audio.ts'
import {
  fullBoardCamera,
  type RpgBannerKind,
  type RpgBranch,
  type RpgBranchKind,
  type RpgCalloutStyle,
  type RpgCamera,
  type RpgCombatTarget,
  type RpgFrame,
  type RpgHudMode,
  type RpgStage,
  type StageMark,
} from './stage.ts'
import { battleTexts } from './texts.ts'

// A battle is never refused: whatever cannot be read takes what usually stands there.

const usualInterval = 1750

const hudModes: Readonly<Record<RpgHudMode, string>> = {
  bossHp: 'boss-hp',
  semeaiDualHp: 'semeai-dual-hp',
  eyeShield: 'eye-shield',
  valueMeter: 'value-meter',
  stageFocus: 'stage-focus',
}

function hudModeOf(value: unknown): RpgHudMode {
  const name = textForm(value ?? '')
    .trim()
    .toLowerCase()
  const found = Object.entries(hudModes).find(([mode, wireName]) => [mode.toLowerCase(), wireName].includes(name))
  return (found?.[0] as RpgHudMode | undefined) ?? 'bossHp'
}

function wholeNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return Math.trunc(value)
  const text = value == null ? '' : textForm(value).trim()
  return /^[+-]?\d+$/.test(text) ? Number(text) : undefined
}

const colorOf = (value: unknown): StoneColor =>
  ['white', 'w'].includes(
    textForm(value ?? '')
      .trim()
      .toLowerCase(),
  )
    ? 'white'
    : 'black'

/** Both coordinates, or nothing. */
function pointOf(value: unknown): BoardPoint | undefined {
  const { x, y } = jsonMapOrEmpty(value)
  const [column, row] = [wholeNumber(x), wholeNumber(y)]
  return column === undefined || row === undefined ? undefined : { column, row }
}

/** A point of which only one coordinate is given lies on the first line. */
const pointOrFirst = (value: unknown): BoardPoint | undefined =>
  isJsonMap(value) ? { column: wholeNumber(value.x) ?? 0, row: wholeNumber(value.y) ?? 0 } : undefined

const oneOf = <T extends string>(value: unknown, usual: T, ...others: readonly T[]): T =>
  others.find((other) => other === value) ?? usual

const stonesIn = (value: unknown): readonly Move[] =>
  jsonMapsIn(value).flatMap((stone) => {
    const point = pointOf(stone)
    return point ? [{ ...point, color: colorOf(stone.color) }] : []
  })

const marksIn = (value: unknown): readonly StageMark[] =>
  jsonMapsIn(value).flatMap((mark) => {
    const point = pointOf({ ...jsonMapOrEmpty(mark.point), ...mark })
    return point ? [{ ...point, label: trimmedText(mark.label) }] : []
  })

/** Makes the fight out of a step of a lesson, with what this coach says in it. */
export function readBattle(lesson: LessonContent, step: LessonSegment, locale: AppUiLocale, coach?: string): RpgStage {
  const { tag } = courseContentLocales[contentLocaleOf(locale)]
  const language = contentLanguageOf(locale)
  const own = (name: keyof typeof battleTexts) => battleTexts[name][locale]

  /** What is written in several languages comes in the player's, or in any. */
  const textOf = (value: unknown): string | undefined => {
    if (typeof value === 'string') return value.trim() || undefined
    if (!isJsonMap(value)) return undefined
    const inOrder = [value[tag], value['zh-CN'], value.zh, value.en, ...Object.values(value)]
    return inOrder.map((text) => (text == null ? '' : textForm(text).trim())).find(Boolean)
  }

  const { stage = {}, encounter = {}, board } = step
  const boardSize = board?.size ?? lesson.boardSize
  const initialStones = board?.stones ?? lesson.stones
  const playerColor = colorOf(encounter.playerColor)
  const isOwn = ({ coachId }: LessonMediaVariant) => !coachId || coachId === coach
  const media = new StageMediaLibrary(
    [...lesson.media.values()].map((asset) => ({
      ...asset,
      variants: Object.fromEntries([...asset.variants].filter(([, variant]) => isOwn(variant))),
    })),
    tag,
  )

  const cameraOf = (value: unknown): RpgCamera | undefined => {
    if (!isJsonMap(value)) return undefined
    if (value.mode === 'full') return fullBoardCamera
    const given = isJsonMap(value.region) ? value.region : value
    const sides = [given.left, given.top, given.right, given.bottom].map(wholeNumber)
    if (sides.includes(undefined)) return undefined
    const [left, top, right, bottom] = sides.map((line) => clamp(line!, 0, boardSize - 1)) as [
      number,
      number,
      number,
      number,
    ]
    return { region: { left, top, right, bottom }, transitionMs: 550 }
  }

  const targetOf = (target: JsonMap, index: number): RpgCombatTarget => {
    const role = trimmedText(target.role) === 'ally' ? 'ally' : 'boss'
    return {
      id: trimmedText(target.id) ?? `target-${index + 1}`,
      role,
      anchor: pointOrFirst(target.anchor) ?? { column: 0, row: 0 },
      label: textOf(target.label) ?? own(role === 'ally' ? 'friend' : 'foe'),
      showHearts: target.showHearts !== false,
      showEyes: target.showEyes !== false,
    }
  }

  const frameOf = (frame: JsonMap, index: number): RpgFrame => {
    const { move, callout, banner } = frame
    const point = pointOf(move)
    const { color } = jsonMapOrEmpty(move)
    const turn = index % 2 === 0 ? playerColor : opponentOf(playerColor)
    return {
      move: point && { ...point, color: color == null ? turn : colorOf(color) },
      moveNumber: wholeNumber(frame.moveNumber),
      stones: isJsonMap(frame.board) ? stonesIn(frame.board.stones) : undefined,
      marks: marksIn(frame.marks),
      narration: textOf(frame.narration) ?? '',
      camera: cameraOf(frame.camera),
      callout: isJsonMap(callout)
        ? {
            ...pointOrFirst(callout)!,
            text: textOf(callout.text) ?? '',
            style: oneOf<RpgCalloutStyle>(callout.style, 'term', 'tesuji', 'warn', 'info'),
          }
        : undefined,
      banner: isJsonMap(banner)
        ? {
            kind: oneOf<RpgBannerKind>(banner.kind, 'tesuji', 'fail', 'kill', 'victory'),
            title: textOf(banner.title) ?? '',
            subtitle: textOf(banner.subtitle) ?? '',
          }
        : undefined,
      tesujiPoint: pointOrFirst(frame.tesujiPoint),
      clip: media.beat(step.media, trimmedText(frame.beatId)),
    }
  }

  const branchOf = (branch: JsonMap, index: number): RpgBranch => {
    const id = trimmedText(branch.id) ?? `branch-${index + 1}`
    const title = textOf(branch.title) ?? id
    return {
      id,
      parentId: trimmedText(branch.parentId) ?? 'setup',
      forkMoveIndex: wholeNumber(branch.forkMoveIndex) ?? 0,
      kind: oneOf<RpgBranchKind>(branch.kind, 'main', 'setup', 'failure', 'sub'),
      title,
      shortLabel: textOf(branch.shortLabel) ?? title,
      trigger: pointOf(branch.triggerMove),
      frames: jsonMapsIn(branch.frames).map(frameOf),
    }
  }

  const section = lesson.sections.find(({ segments }) => segments.some(({ id }) => id === step.id))
  const title = textIn(step.title, language).trim() || step.id
  const body = textIn(step.body, language).trim() || own('watchBoard')
  const targets = jsonMapsIn(stage.combatTargets).map(targetOf)
  return {
    key: `${lesson.slug}:${step.id}`,
    title,
    sectionTitle:
      (section && textIn(section.title, language).trim()) || textIn(lesson.title, language).trim() || lesson.slug,
    boardSize,
    playerColor,
    initialStones,
    setupNarration: textOf(encounter.setupNarration) ?? body,
    challengePrompt: textOf(encounter.challengePrompt) ?? body,
    setupCamera: cameraOf(encounter.setupCamera) ?? fullBoardCamera,
    focusCamera: cameraOf(encounter.focusCamera) ?? fullBoardCamera,
    hudMode: hudModeOf(stage.hudMode),
    combatTargets: targets.length > 0 ? targets : targetsIn(boardSize, playerColor, initialStones, own),
    branches: jsonMapsIn(encounter.branches).map(branchOf),
    achievementTitle: textOf(jsonMapOrEmpty(stage.achievement).title) ?? title,
    targetValueText: textOf(stage.targetValueText),
    hintPoint: pointOrFirst(encounter.hintPoint),
    hintText: textOf(encounter.hintText),
    openingClip: media.initialNarration(step.media),
    intervalMs: wholeNumber(encounter.intervalMs) ?? usualInterval,
  }
}

/** Where nobody has said who fights: the opponent's weakest group, and the player's largest. */
function targetsIn(
  boardSize: number,
  playerColor: StoneColor,
  stones: readonly Move[],
  own: (name: keyof typeof battleTexts) => string,
): readonly RpgCombatTarget[] {
  const hidden = { showHearts: false, showEyes: false }
  const middle = Math.floor(boardSize / 2)
  if (stones.length === 0) {
    const anchor = { column: middle, row: middle }
    return [{ id: 'target-center', role: 'boss', anchor, label: own('targetPosition'), ...hidden }]
  }
  const groups = boardGroups(new BoardPosition(boardSize, { stones }))
  const [boss] = groups
    .filter(({ color }) => color !== playerColor)
    .toSorted((a, b) => a.liberties.length - b.liberties.length || b.stones.length - a.stones.length)
  const [ally] = groups
    .filter(({ color }) => color === playerColor)
    .toSorted((a, b) => b.stones.length - a.stones.length)
  const isBlack = playerColor === 'black'
  const targets: RpgCombatTarget[] = []
  if (boss) {
    const label = own(isBlack ? 'whiteWall' : 'blackWall')
    targets.push({ id: 'boss-auto', role: 'boss', anchor: boss.stones[0]!, label, ...hidden })
  }
  if (ally) {
    const label = own(isBlack ? 'blackGroup' : 'whiteGroup')
    targets.push({ id: 'ally-auto', role: 'ally', anchor: ally.stones[0]!, label, ...hidden })
  }
  return targets
}
