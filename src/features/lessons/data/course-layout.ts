import type { CourseLesson, CourseSection, CourseSlot, LearnCourse } from './course.ts'

/** Lessons whose order numbers stand together here stand beside each other. */
const rowNumbers =
  '1 2,3 4 5,6 7 8,9 10 11,12 13 14,15 16 17,18 19 20 21,22 23,24 25 26 27,28 29 30,31 32,33 34,35 36,37 38 39 40,41 42,43 44,45 46,47 48,49 50 51 52 53,54 55 56,57 58 59,60 61,62 63 64 65'
const rowOf = new Map(
  rowNumbers.split(' ').flatMap((row, index) => row.split(',').map((number) => [Number(number), index] as const)),
)

/** Icons for titles that say nothing of their own, one after another. */
const iconRotation =
  'bookOpen atari wedge eye tigerMouth lightbulb rocket swords flag circleDot target hourglass compass tShape standardKo crosshair brain siren timer star gem hammer bookmark scissors scale map wand2 puzzle barChart route tag trophy award heart'.split(
    ' ',
  )
const knownIcons = new Set([...iconRotation, 'lineThree', 'key', 'skull'])

/** What a title is about; the first that fits counts. */
const iconsByTitle: readonly (readonly [icon: string, terms: RegExp])[] = [
  ['bookOpen', /^$|规则/],
  ['atari', /打吃|吃子|吃掉|atari|capture/i],
  ['wedge', /连接|分断|连与断|connect|\bcut\b/i],
  ['tigerMouth', /基本技巧/],
  ['heart', /常型死活/],
  ['eye', /死活|做活|眼|\beyes?\b/i],
  ['award', /毕业考试/],
  ['rocket', /布局|开局|opening/i],
  ['swords', /攻防/],
  ['flag', /收官|终局/],
  ['circleDot', /三三|4-4/],
  ['lightbulb', /手筋|棋筋/],
  ['target', /侵消/],
  ['lineThree', /急所/],
  ['tShape', /做形/],
  ['standardKo', /劫|^ko\b/i],
  ['crosshair', /对杀|征子|ladder|\brace/i],
  ['brain', /读棋|计算/],
  ['siren', /大场|急场/],
  ['timer', /先手|后手/],
  ['gem', /官子/],
  ['hammer', /过分手/],
  ['bookmark', /3-4/],
  ['scissors', /舍/],
  ['scale', /形势/],
  ['map', /中盘/],
  ['puzzle', /罕见/],
  ['barChart', /目数/],
  ['route', /选择/],
  ['trophy', /最佳/],
  ['tag', /骗着/],
  ['standardKo', /禁入/],
  ['tigerMouth', /枷|\bnet\b/i],
]

export function learnTreeIconFor(label: string, orderNo?: number, explicit = ''): string {
  const [byTitle] = iconsByTitle.find(([, terms]) => terms.test(label.trim())) ?? ['bookOpen']
  if (byTitle !== 'bookOpen') return byTitle
  const wanted = explicit.trim()
  if (wanted !== 'bookOpen' && knownIcons.has(wanted)) return wanted
  return orderNo && orderNo > 0 ? iconRotation[(orderNo - 1) % iconRotation.length]! : 'bookOpen'
}

const nameOf = ({ title, slug }: CourseLesson): string => title?.trim() || slug

/** Without a number a lesson comes last. */
const last = 2 ** 20

export function listedLessonsInOrder(lessons: readonly CourseLesson[]): readonly CourseLesson[] {
  const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)
  return lessons
    .filter(({ status, slug, orderNo }) => {
      return ['', 'published'].includes(status?.trim().toLowerCase() ?? '') && slug.trim() && (orderNo ?? 0) >= 1
    })
    .toSorted(
      (one, other) =>
        (one.orderNo ?? last) - (other.orderNo ?? last) ||
        compare(one.title ?? one.slug, other.title ?? other.slug) ||
        compare(one.lessonId, other.lessonId),
    )
}

/** The lessons that are there, in their order, and the way through them. */
export function layoutLearnCourse(course: LearnCourse, fallbackTitle: string): LearnCourse {
  const lessons = listedLessonsInOrder(course.lessons)
  const structured = course.sections.length === 0 ? sectionsFromStructure(lessons) : []
  const sections = structured.length > 0 ? structured : sectionsFromServer(course.sections, lessons, fallbackTitle)
  return { ...course, lessons, sections }
}

/** Each stage has its lessons, then its exams. Practice belongs to lessons and has no place of its own. */
function sectionsFromStructure(lessons: readonly CourseLesson[]): readonly CourseSection[] {
  const stages = new Map<string, { lessons: CourseLesson[]; exams: CourseLesson[] }>()
  for (const lesson of lessons) {
    const { stageKey, role } = lesson.structure ?? {}
    if (!stageKey || role === 'practice') continue
    const stage = stages.get(stageKey) ?? { lessons: [], exams: [] }
    stages.set(stageKey, stage)
    stage[role === 'exam' ? 'exams' : 'lessons'].push(lesson)
  }
  return [...stages].map(([stageKey, stage]) => ({
    title: '',
    range: '',
    stageKey,
    rows: [...stageRows(stage.lessons), ...stage.exams.map((exam) => [slotOf(exam)])],
  }))
}

function stageRows(lessons: readonly CourseLesson[]): readonly (readonly CourseSlot[])[] {
  const rows: CourseSlot[][] = []
  let before: number | undefined
  for (const lesson of lessons) {
    const row = rowOf.get(lesson.orderNo!)
    if (row !== undefined && row === before) rows.at(-1)!.push(slotOf(lesson))
    else rows.push([slotOf(lesson)])
    before = row
  }
  return rows
}

function slotOf(lesson: CourseLesson): CourseSlot {
  const { structure, orderNo = 0 } = lesson
  const label = nameOf(lesson)
  const isExam = structure?.role === 'exam'
  return {
    slot: orderNo,
    label,
    icon: isExam ? 'award' : structure?.activity ? 'swords' : learnTreeIconFor(label, orderNo),
    highlighted: false,
    nodeType: isExam ? 'exam' : 'lesson',
    examId: structure?.exam?.examKey,
  }
}

function sectionsFromServer(
  sections: readonly CourseSection[],
  lessons: readonly CourseLesson[],
  fallbackTitle: string,
): readonly CourseSection[] {
  const labels = new Map(lessons.map((lesson) => [lesson.orderNo, nameOf(lesson)]))
  const kept = sections
    .map((section) => ({
      ...section,
      title: section.title.trim() || fallbackTitle,
      range: section.range.trim(),
      rows: section.rows
        .map((row) => row.flatMap((slot) => named(slot, labels.get(slot.slot)) ?? []))
        .filter((row) => row.length > 0),
    }))
    .filter(({ rows }) => rows.length > 0)
  if (kept.length > 0 || lessons.length === 0) return kept
  const rows = lessons.map((lesson) => [{ ...slotOf({ ...lesson, structure: undefined }) }])
  return [{ title: fallbackTitle, range: '', stageKey: undefined, rows }]
}

/** A place of the server's own tree, with the title that its lesson has. */
function named(slot: CourseSlot, lessonLabel: string | undefined): CourseSlot | undefined {
  const label = lessonLabel?.trim() || slot.label.trim()
  if (slot.slot < 1 || !label) return undefined
  const isGraduation = /毕业考试|graduation exam/i.test(label)
  const isExam = isGraduation || slot.nodeType === 'exam'
  const graduation = isGraduation && /启蒙|enlightenment/i.test(label) ? 'go-enlightenment-graduation-9x9' : undefined
  return {
    ...slot,
    label,
    icon: learnTreeIconFor(label, slot.slot, slot.icon),
    nodeType: isExam ? 'exam' : 'lesson',
    examId: isExam ? slot.examId?.trim() || graduation : slot.examId,
  }
}
