import { Container } from '#core/container.ts'
import { readLessonContent } from '#features/lessons/content/lesson-reader.ts'
import { type LearnRepository, learnRepositoryProvider } from '#features/lessons/data/learn-repository.ts'
import LessonPlayerPage from '#features/lessons/player/lesson-player-page.tsx'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const show = query.get('show')
const link = query.get('link') ?? undefined

const stones = [
  { x: 4, y: 4, color: 'white' },
  { x: 3, y: 4 },
  { x: 5, y: 4 },
  { x: 4, y: 3 },
]
const voices = ['voice_de_female_stella', 'voice_mx_male_diego'].map((voice) => ({
  key: `en:${voice}`,
  href: '/assets/audio/sfx/correct.wav',
  voice,
}))
const spoken = { media: [{ assetId: 'said', role: 'narration' }] }
const lesson = readLessonContent({
  slug: 'sample',
  title: 'The last liberty',
  media: [{ id: 'said', type: 'audio', variants: voices }],
  sections: [
    {
      segments: [
        { id: 'read', board: { size: 9, stones }, body: 'White has a single liberty left.', ...spoken },
        { id: 'unheard', board: { size: 9, stones }, body: 'Nobody has recorded this one.' },
        {
          id: 'ask',
          board: { size: 9, stones },
          correctText: 'Taken.',
          frozenFeatureSpeech: {
            text: 'It had one liberty left. Now Black has four.',
            sentences: ['It had one liberty left.', 'Now Black has four.'],
            phase: 'AFTER_REVEAL',
            audioMode: 'TEXT_ONLY',
          },
          question: { prompt: 'Black to play. Take the stone.', correctPoints: [{ x: 4, y: 5 }] },
        },
      ],
    },
  ],
})

const container = new Container().set(learnRepositoryProvider, {
  loadLesson: async () => lesson,
  loadCourse: async () => ({ id: '', title: '', lessons: [], sections: [] }),
  findAudio: async (clip: string) => clip,
  complete: async () => undefined,
} as unknown as LearnRepository)

const hosts = {
  review: { isReview: true },
  course: {
    finished: async (step: number) => console.info('finished', step),
    completed: () => console.info('completed'),
  },
}

/**
 * A lesson that somebody else opens than the course: "?lesson-host&show=review" is looked at again, with "course" all of it
 * is answered and heard, in a voice that one can choose. "&link=/en/problems?difficulty=3" is what it recommends at its end.
 */
export default function LessonHostPage() {
  return (
    <Stage container={container}>
      <LessonPlayerPage
        slug="sample"
        practiceHref={link}
        host={link ? undefined : hosts[show === 'review' ? 'review' : 'course']}
      />
    </Stage>
  )
}
