import { RefreshCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useRef, useState } from 'react'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useAnswer } from '#ui/answer.ts'
import { IconButton } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { EmptyState, LoadingState } from '#ui/kit/message.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { Pulled } from '#ui/kit/page.tsx'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { PagedList } from '#ui/kit/paged-list-view.tsx'
import { LadderAvatar } from '#ui/kit/picture/avatar.tsx'
import { usePullToRefresh, useToldRefresh } from '#ui/kit/pull-to-refresh.ts'
import { StonesTurning } from '#ui/kit/stones.tsx'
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
  return (
    <Sheet
      open={open}
      onClose={onClose}
      title={<span className="sr-only">{texts.puzzleClimbRanking}</span>}
      data-key="ladder.leaderboard"
    >
      {open && <Ranking releaseVersion={releaseVersion} />}
    </Sheet>
  )
}

const keyOf = ({ participantKey }: LadderEntry) => participantKey

const Ranking = observer(function Ranking({ releaseVersion }: Pick<RankingProps, 'releaseVersion'>) {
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
  const [isRefreshing, setRefreshing] = useState(false)
  const refresh = useToldRefresh(async () => {
    setRefreshing(true)
    const [hasCome] = await Promise.all([list.refresh(), mine.refresh()])
    setRefreshing(false)
    return hasCome
  })
  const scroller = useRef<HTMLDivElement>(null)
  const pulled = usePullToRefresh(scroller, refresh)
  const me = (isSignedIn && mine.data) || undefined
  return (
    <div className="flex h-[82dvh] flex-col">
      <div className="flex items-center gap-1 pr-3 pb-3 pl-5">
        <b aria-hidden className="min-w-0 flex-1 font-display text-xl font-semibold text-balance">
          {texts.puzzleClimbRanking}
        </b>
        <small className="text-xs font-medium text-muted">v{releaseVersion}</small>
        <IconButton label={texts.retry} disabled={list.state === 'loading' || isRefreshing} onClick={refresh}>
          {isRefreshing ? <StonesTurning className="text-[1.5rem]" /> : <RefreshCw />}
        </IconButton>
      </div>
      {/* Pulled down, the list begins anew; the sheet goes down by its head. */}
      <div
        ref={scroller}
        data-base-ui-swipe-ignore
        className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-4 pb-6"
      >
        <Pulled {...pulled} />
        {me && (
          <>
            <h3 className="pb-2 font-semibold">{texts.myRank}</h3>
            <Climber entry={me} isMe />
          </>
        )}
        <PagedList
          list={list}
          nearEnd={false}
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
    </div>
  )
})

const medals = ['#ffb300', '#90a4ae', '#cd7f32']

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
      <span className="flex flex-none items-center gap-1">
        <span className="grid min-w-7 place-items-center font-semibold tabular-nums">
          {medal ? (
            <span
              className="grid size-6 place-items-center rounded-full text-xs text-[#1b2430]"
              style={{ background: medal }}
            >
              {rank}
            </span>
          ) : (
            <span className="text-muted">#{rank}</span>
          )}
        </span>
        <LadderAvatar displayName={displayName} avatarUrl={avatarUrl ?? null} />
      </span>
      <span className="min-w-0 flex-1">
        <span className="line-clamp-2 font-semibold">{displayName}</span>
        <span className="text-sm text-muted">{texts.groupX(currentGroup)}</span>
      </span>
      <span className="font-semibold tabular-nums">
        {currentGroupSolvedCount}/{currentGroupProblemCount}
      </span>
    </div>
  )
}
