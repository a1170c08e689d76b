import { Check, ChevronDown, CircleCheck, Lock, Map as MapIcon } from 'lucide-react'
import { useId, useState } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { ListRow } from '#ui/kit/list.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useTexts } from '#ui/texts.ts'
import { chapterLook } from './chapters.ts'
import { practiceGroupOrder } from './step-problems.ts'

/** A step with problems to practise on. */
export interface PracticeStep {
  readonly key: string
  readonly title: string
  readonly chapter: string
  readonly isDone: boolean
  readonly isPlayable: boolean
  readonly groupCount: number
  /** The groups that were begun, counted from 0. */
  readonly touched: ReadonlySet<number>
}

export interface PracticeMenuProps {
  readonly open: boolean
  readonly onClose: () => void
  /** In the order of the journey. */
  readonly steps: readonly PracticeStep[]
  readonly doneSteps: number
  readonly onChapters: () => void
  readonly onPractise: (step: PracticeStep, group: number) => void
}

/** Where what was learnt can be done again, and the way to the chapters. */
export function PracticeMenu({ open, onClose, steps, doneSteps, onChapters, onPractise }: PracticeMenuProps) {
  const texts = useTexts()
  const ready = steps.filter(isReady)
  const [opened, setOpened] = useState<string>()
  const ordered = [
    ...ready.filter(({ touched }) => touched.size === 0),
    ...ready.filter(({ touched }) => touched.size > 0),
    ...steps.filter((step) => !isReady(step)),
  ]
  return (
    <Sheet
      open={open}
      onClose={onClose}
      title={<span className="sr-only">{texts.practice}</span>}
      data-key="puzzle_path.practice_menu"
    >
      <ListRow
        icon={<MapIcon />}
        title={texts.chapters}
        subtitle={texts.progressXX(doneSteps, 60)}
        data-key="scene-chapters-menu"
        onClick={onChapters}
      />
      <h3 className="border-t border-line px-4 pt-4 pb-1 font-display text-xl font-semibold">{texts.practice}</h3>
      {ready.length === 0 && (
        <p className="px-4 pt-1 pb-3 text-balance text-muted">
          <Phrase>{texts.finishOneCompleteTeachingSetTo}</Phrase>
        </p>
      )}
      {ordered.map((step) => (
        <PracticeRow
          key={step.key}
          step={step}
          isOpen={step.key === opened}
          onOpen={() => setOpened(step.key === opened ? undefined : step.key)}
          onPractise={(group) => onPractise(step, group)}
        />
      ))}
    </Sheet>
  )
}

const isReady = ({ isDone, isPlayable }: PracticeStep) => isDone && isPlayable

interface PracticeRowProps {
  readonly step: PracticeStep
  readonly isOpen: boolean
  readonly onOpen: () => void
  readonly onPractise: (group: number) => void
}

function PracticeRow({ step, isOpen, onOpen, onPractise }: PracticeRowProps) {
  const texts = useTexts()
  const id = useId()
  const { key, title, chapter, groupCount, touched } = step
  const row = { title, subtitle: texts[chapterLook(chapter).name], 'data-key': `scene-practice-${key}` }
  if (!isReady(step)) return <ListRow {...row} icon={<Lock className="p-0.5 text-muted" />} className="text-muted" />
  return (
    <section>
      <ListRow
        {...row}
        icon={<CircleCheck className="text-green" />}
        end={
          <ChevronDown
            aria-hidden
            className={classNames('size-5 flex-none text-muted transition-transform', isOpen && 'rotate-180')}
          />
        }
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={onOpen}
      />
      {isOpen && (
        <div id={id} className="mb-2 ms-13 me-4 divide-y divide-line overflow-clip rounded-lg bg-surface-mid">
          {practiceGroupOrder(groupCount, touched).map((group) => (
            <ListRow
              key={group}
              title={texts.groupX(group + 1)}
              end={touched.has(group) && <Check aria-hidden className="size-5 flex-none text-green" />}
              onClick={() => onPractise(group)}
            />
          ))}
        </div>
      )}
    </section>
  )
}

export interface ChapterProgress {
  readonly key: string
  readonly doneSteps: number
  readonly isCurrent: boolean
}

export interface ChaptersMenuProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly chapters: readonly ChapterProgress[]
  readonly onPick: (chapter: ChapterProgress) => void
}

const stepsInChapter = 12

/** The five lands, with the medal that each of them has for its last step. */
export function ChaptersMenu({ open, onClose, chapters, onPick }: ChaptersMenuProps) {
  const texts = useTexts()
  return (
    <Sheet open={open} onClose={onClose} title={texts.chapters} data-key="puzzle_path.chapters_menu">
      {chapters.map((chapter) => {
        const { key, doneSteps, isCurrent } = chapter
        const { name, medal } = chapterLook(key)
        return (
          <button
            key={key}
            type="button"
            data-key={`scene-chapter-${key}`}
            aria-current={isCurrent ? 'location' : undefined}
            className={classNames('list-row gap-4', isCurrent && 'bg-primary-soft')}
            onClick={() => onPick(chapter)}
          >
            <img
              src={`/assets/medals/${medal}.webp`}
              alt=""
              className={classNames('size-14 flex-none', doneSteps < stepsInChapter && 'opacity-65 grayscale')}
            />
            <span className="min-w-0 flex-1">
              <span className="block font-display text-lg leading-snug font-semibold">{texts[name]}</span>
              <span className="mt-1.5 flex items-center gap-3">
                <span aria-hidden className="h-2 flex-1 overflow-clip rounded-full bg-surface-high">
                  <span
                    className="block h-full rounded-full bg-green"
                    style={{ width: `${(100 * doneSteps) / stepsInChapter}%` }}
                  />
                </span>
                <span className="text-sm text-muted tabular-nums">
                  {doneSteps}/{stepsInChapter}
                </span>
              </span>
            </span>
          </button>
        )
      })}
    </Sheet>
  )
}
