import { expect, it } from 'vitest'
import { isBattle } from '../content/lesson.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import { readBattle } from './stage-reader.ts'

const stone = (x: number, y: number, color = 'black') => ({ x, y, color })

function read(stage: object, encounter: object, stones: readonly object[] = [], locale: 'en' | 'ja' | 'zhTw' = 'en') {
  const segment = {
    id: 'one',
    title: 'The ring',
    body: 'Look.',
    board: { size: 9, stones },
    stageJson: JSON.stringify({ theme: 'rpg-stage', ...stage }),
    encounterJson: encounter,
  }
  const lesson = readLessonContent({ slug: 'l', title: 'Lesson', sections: [{ segments: [segment] }] })
  return readBattle(lesson, lesson.segments[0]!, locale)
}

it.each([
  [{ theme: 'rpg-stage' }, {}, true],
  [{ theme: 'RPG-STAGE' }, {}, false],
  ['{"theme":"rpg-stage"}', '{}', true],
  ['{broken', {}, false],
  [{ theme: 'rpg-stage' }, undefined, false],
])('knows which steps are fought out: %j', (stage, encounter, expected) => {
  const { segments } = readLessonContent({ slug: 'l', sections: [{ segments: [{ id: 'one', stage, encounter }] }] })
  expect(isBattle(segments[0]!)).toBe(expected)
})

it('makes a fight of whatever is there', () => {
  expect(read({}, {})).toMatchObject({
    key: 'l:one',
    title: 'The ring',
    sectionTitle: 'Lesson',
    hudMode: 'bossHp',
    playerColor: 'black',
    setupNarration: 'Look.',
    achievementTitle: 'The ring',
    intervalMs: 1750,
    branches: [],
    combatTargets: [{ id: 'target-center', anchor: { column: 4, row: 4 } }],
  })
  const odd = read(
    {
      hudMode: ' Value-Meter ',
      combatTargets: [3, { showHearts: 'false' }, { role: 'ally', anchor: { x: 3.9, y: '7' } }],
    },
    {
      playerColor: ' W ',
      focusCamera: { left: 0, top: 0, right: 30, bottom: 4 },
      setupCamera: { left: 0 },
      branches: [
        { kind: ' sub', frames: [{ move: { x: 'a', y: 1 }, banner: {}, marks: [{ point: { x: 1, y: 2 } }, {}] }] },
      ],
    },
  )
  expect(odd).toMatchObject({
    hudMode: 'valueMeter',
    playerColor: 'white',
    focusCamera: { region: { left: 0, top: 0, right: 8, bottom: 4 } },
    setupCamera: { transitionMs: 450 },
    combatTargets: [
      { id: 'target-1', role: 'boss', showHearts: true, label: 'Boss' },
      { id: 'target-2', role: 'ally', anchor: { column: 3, row: 7 } },
    ],
    branches: [{ id: 'branch-1', parentId: 'setup', kind: 'main', title: 'branch-1' }],
  })
  expect(odd.branches[0]!.frames).toMatchObject([{ banner: { kind: 'tesuji' }, marks: [{ column: 1, row: 2 }] }])
  expect(odd.branches[0]!.frames[0]!.move).toBeUndefined()
})

it('speaks the language of the lesson, or any that is written', () => {
  const prompt = { 'zh-CN': '看', en: 'Look here', ja: '' }
  expect(read({}, { challengePrompt: prompt }, [], 'ja').challengePrompt).toBe('Look here')
  expect(read({}, { challengePrompt: prompt }, [], 'zhTw').challengePrompt).toBe('看')
  expect(read({}, { challengePrompt: { en: ' ', ja: '見て' } }).challengePrompt).toBe('見て')
})

it('finds out who fights: the weakest of the others, and the largest of one’s own', () => {
  const strong = [stone(0, 0, 'white')]
  const weak = [stone(4, 4, 'white'), stone(4, 5, 'white')]
  const around = [stone(3, 4), stone(5, 4), stone(4, 3), stone(3, 5), stone(5, 5)]
  const { combatTargets } = read({}, {}, [...strong, ...weak, ...around])
  expect(combatTargets).toMatchObject([
    { id: 'boss-auto', anchor: { column: 4, row: 4 }, showHearts: false },
    { id: 'ally-auto', anchor: { column: 3, row: 4 } },
  ])
  expect(read({}, {}, around).combatTargets).toHaveLength(1)
})
