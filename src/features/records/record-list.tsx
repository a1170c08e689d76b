import { ChevronRight } from 'lucide-react'
import type { StoneColor } from '#core/go/stone.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { AccentChip } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { PlayersLine } from '#ui/kit/game/players-line.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import type { PagedListState } from '#ui/kit/paged-list.ts'
import { PagedList } from '#ui/kit/paged-list-view.tsx'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { TwoStones } from '#ui/kit/stones.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import type { GameOutcomeTone } from './kept-game.ts'
import './record-list.css'
import { recordTexts } from './texts.ts'

interface GameRecordListItemProps {
  readonly id: string
  readonly names: Readonly<Record<StoneColor, string | undefined>>
  readonly tone: GameOutcomeTone
  /** As a sentence. */
  readonly result?: string | undefined
  readonly boardSize?: number | undefined
  /** When it was played. */
  readonly date?: string | undefined
  readonly isAssessment?: boolean
}

interface RecordListProps {
  readonly list: PagedListState<GameRecordListItemProps>
  readonly onOpen: (id: string) => void
  readonly onPlay: () => void
}

/** All finished games of the player. */
export function RecordList({ list, onOpen, onPlay }: RecordListProps) {
  const texts = useTexts()
  const own = useOwnTexts(recordTexts)
  return (
    <Page title={texts.myRecords} back="/home" data-key="game_records" onRefresh={list.refresh}>
      <PagedList
        list={list}
        keyOf={({ id }) => id}
        failure={own.gamesDidNotCome}
        empty={
          <EmptyState
            title={texts.noRecordsYet}
            text={own.gamesComeHere}
            action={
              <Button icon={<TwoStones />} onClick={onPlay}>
                {own.playAGame}
              </Button>
            }
          />
        }
        row={(record, index) => <Record record={record} isNewest={index === 0} onTap={() => onOpen(record.id)} />}
        className="gap-2"
      />
    </Page>
  )
}

interface RecordProps {
  readonly record: GameRecordListItemProps
  readonly isNewest: boolean
  readonly onTap: () => void
}

function Record({ record, isNewest, onTap }: RecordProps) {
  const texts = useTexts()
  const { id, names, tone, result, boardSize, date, isAssessment } = record
  const details = [boardSize && texts.boardSizeX(boardSize), date].filter(Boolean).join('  ·  ')
  return (
    <PressableSurface
      hapticOnTap
      data-key={`game_record.${id}`}
      data-tone={tone}
      className={`record ${isNewest ? 'raised' : 'quiet'}`}
      onTap={onTap}
    >
      <OutcomeMark tone={tone} />
      <span className="flex min-w-0 flex-1 flex-col gap-1">
        <PlayersLine names={names} />
        <span className="overflow-clip text-sm text-muted">
          <span className="record-details">
            {result && <span className="record-result font-semibold">{result}</span>}
            {details && <span className="whitespace-pre-wrap">{details}</span>}
          </span>
        </span>
        {isAssessment && (
          <span>
            <AccentChip accent="ai">{texts.aiRankReferenceTest}</AccentChip>
          </span>
        )}
      </span>
      <ChevronRight aria-hidden className="record-onward size-5 flex-none rtl:rotate-180" />
    </PressableSurface>
  )
}

const labels: Readonly<Record<GameOutcomeTone, PlainTextId | undefined>> = {
  win: 'win',
  loss: 'loss',
  draw: 'drawShort',
  neutral: undefined,
}

/** Won, lost or drawn; a game of others is a stone half black, half white. */
function OutcomeMark({ tone }: { tone: GameOutcomeTone }) {
  const texts = useTexts()
  const label = labels[tone]
  return label ? (
    <span className="outcome-mark" data-tone={tone}>
      {texts[label]}
    </span>
  ) : (
    <span aria-hidden className="grid size-11 flex-none place-items-center">
      <span className="outcome-disc" />
    </span>
  )
}
