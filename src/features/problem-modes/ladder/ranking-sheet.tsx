import { Mountain, RefreshCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useAnswer } from '#ui/answer.ts'
import { IconButton } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { EmptyState, LoadingState } from '#ui/kit/message.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { PagedList } from '#ui/kit/paged-list-view.tsx'
import { LadderAvatar } from '#ui/kit/picture/avatar.tsx'
import { useToldRefresh } from '#ui/kit/pull-to-refresh.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { type LadderEntry, ladderServiceProvider } from './ladder-service.ts'

interface RankingProps {
  readonly open: boolean
  readonly releaseVersion: number
  readonly onClose: () => void
}

/** Who has climbed how far. */
export function LadderRanking({ open, releaseVersion, onClose }: RankingProps) {
  const texts = useTexts()
  const title = (
    <span className="flex items-baseline gap-2">
      {texts.puzzleClimbRanking}
      <small className="font-sans text-xs font-medium text-muted">v{releaseVersion}</small>
    </span>
  )
  return (
    <Sheet open={open} onClose={onClose} title={title} data-key="ladder.leaderboard">
      <div className="h-[72dvh]">{open && <Ranking />}</div>
    </Sheet>
  )
}

const keyOf = ({ participantKey }: LadderEntry) => participantKey

const Ranking = observer(function Ranking() {
  const texts = useTexts()
  const service = useService(ladderServiceProvider)
  const isSignedIn = Boolean(useService(sessionControllerProvider).viewer)
  const mine = useAnswer(['ladder-rank'], () => service.fetchMyRank(), { enabled: isSignedIn })
  const list = usePagedList({
    key: ['ladder-ranking'],
    load: async (after: string | undefined) => {
      const { entries, endCursor } = await service.fetchRanking(after)
      return { items: entries, next: endCursor }
    },
    keyOf,
  })
  const refresh = useToldRefresh(async () => (await Promise.all([list.refresh(), isSignedIn && mine.refresh()]))[0])
  const me = (isSignedIn && mine.data) || undefined
  return (
    <div className="flex h-full flex-col px-4 pb-6">
      <div className="flex items-center justify-between">
        <h3 className="font-semibold">{me && texts.myRank}</h3>
        <IconButton label={texts.retry} disabled={list.state === 'loading'} onClick={refresh}>
          <RefreshCw />
        </IconButton>
      </div>
      {me && <Climber entry={me} isMe />}
      <PagedList
        list={list}
        placeholder={<LoadingState />}
        empty={!me && <EmptyState title={texts.noRankingDataYet} />}
      >
        {(entries) => (
          <ol className={classNames('flex flex-col gap-1.5', me && 'mt-7')}>
            {entries.map((entry) => (
              <li key={entry.participantKey}>
                <Climber entry={entry} isMe={entry.participantKey === me?.participantKey} />
              </li>
            ))}
          </ol>
        )}
      </PagedList>
    </div>
  )
})

const medals = ['#e0a832', '#aab4c3', '#b8713f']

function Climber({ entry, isMe }: { entry: LadderEntry; isMe: boolean }) {
  const texts = useTexts()
  const { rank, displayName, avatarUrl, currentGroup, currentGroupSolvedCount, currentGroupProblemCount } = entry
  const medal = medals[rank - 1]
  return (
    <div
      data-key={isMe ? 'ladder.leaderboard.me' : undefined}
      className={classNames(
        'flex items-center gap-3 rounded-lg px-3 py-2',
        isMe ? 'bg-surface-mid outline-2 -outline-offset-2 outline-primary' : 'bg-surface-low',
      )}
    >
      <span
        className="grid h-8 min-w-8 place-items-center rounded-full px-1.5 font-display font-semibold"
        style={medal ? { background: medal, color: '#fff' } : undefined}
      >
        {rank}
      </span>
      <LadderAvatar displayName={displayName} avatarUrl={avatarUrl ?? null} />
      <span className="min-w-0 flex-1 truncate font-semibold">{displayName}</span>
      <span className="flex flex-col items-end text-sm tabular-nums">
        <span className="flex items-center gap-1 font-semibold">
          <Mountain aria-hidden className="size-4" />
          {texts.groupX(currentGroup)}
        </span>
        <span className="text-xs opacity-70">
          {currentGroupSolvedCount}/{currentGroupProblemCount}
        </span>
      </span>
    </div>
  )
}
