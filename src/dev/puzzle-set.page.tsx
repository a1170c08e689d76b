import { useState } from 'react'
import { readLessonContent } from '#features/lessons/content/lesson-reader.ts'
import { PuzzleSetView } from '#features/lessons/puzzles/puzzle-set-view.tsx'
import { Stage } from './stage.tsx'

const puzzle = (id: string, stones: readonly object[], x: number, y: number) => ({
  id,
  board: { size: 9, stones },
  body: 'Black to play. Take the white stone before it escapes.',
  correctText: 'Taken. It had one liberty left.',
  wrongText: 'It runs away. Look for its last liberty.',
  question: { prompt: 'Black to play. Take the white stone before it escapes.', correctPoints: [{ x, y }] },
  frozenFeatureSpeech: {
    text: 'A stone with one liberty left is in atari. Whoever plays there takes it.',
    sentences: ['A stone with one liberty left is in atari.', 'Whoever plays there takes it.'],
    phase: 'AFTER_REVEAL',
    audioMode: 'TEXT_ONLY',
  },
})
const stone = (x: number, y: number, color = 'black') => ({ x, y, color })

const query = new URLSearchParams(location.search)

const lesson = readLessonContent({
  slug: 'sample',
  media: [
    {
      id: 'said',
      variants: ['voice_de_female_stella', 'voice_mx_male_diego'].map((voice) => ({
        key: `en:${voice}`,
        href: '/assets/audio/sfx/correct.wav',
        voice,
      })),
    },
  ],
  sections: [
    {
      segments: [
        puzzle('one', [stone(4, 4, 'white'), stone(3, 4), stone(5, 4), stone(4, 3)], 4, 5),
        puzzle('two', [stone(2, 6, 'white'), stone(1, 6), stone(2, 5), stone(2, 7)], 3, 6),
        puzzle('three', [stone(0, 0, 'white'), stone(1, 0)], 0, 1),
      ],
    },
  ],
})

/**
 * A set of puzzles with its coach, heard in one of two voices: "?puzzle-set", or looked at again: "&review"; with its own
 * results: "&results", or something that the page adds to each step: "&accessory".
 */
export default function PuzzleSetPage() {
  const [visit, setVisit] = useState(1)
  return (
    <Stage>
      <PuzzleSetView
        set={{
          progressKey: `dev:${visit}`,
          load: async () => lesson,
          isReview: query.has('review'),
          finished: async () => console.info('finished'),
          showResults: query.has('results') ? undefined : () => setVisit(visit + 1),
        }}
        title="Practice"
        accessory={
          query.has('accessory')
            ? () => ({
                text: 'Count the liberties of each stone.',
                view: <p className="mx-3 mb-2 rounded-md bg-surface p-2 text-sm">Count the liberties of each stone.</p>,
              })
            : undefined
        }
        onLeave={() => console.info('leave')}
      />
    </Stage>
  )
}
