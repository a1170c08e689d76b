import { Bell, ChevronRight, Mountain, RotateCcw, ScrollText } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use } from 'react'
import { rankedAutoStartProvider } from '#features/online-play/hub/play-hub.ts'
import { AccentCard, AccentIconBadge, type AccentKind } from '#ui/kit/accent.tsx'
import { AppIcon } from '#ui/kit/app-icon.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning, TwoStones } from '#ui/kit/stones.tsx'
import { useScreenLayout } from '#ui/layout.ts'
import { useNavigation } from '#ui/navigation.ts'
import { Services } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { ModeCards } from './mode-cards.tsx'
import { GuestProgressCard, ProgressStats, StreakTile } from './numbers.tsx'
import { Steady } from './steady.tsx'
import { homeTexts } from './texts.ts'
import { useHome } from './use-home.ts'

/** What a player sees first: today's problems, where they stand, and the way into a game. */
const HomePage = observer(function HomePage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { isWide } = useScreenLayout()
  const { get } = use(Services)!
  const { viewer, numbers, daily, mistakes, activeRoomId, refresh } = useHome(get)

  const play = () => {
    if (viewer) get(rankedAutoStartProvider).set(true)
    navigation.go('/play')
  }
  const learning = (
    <>
      <ModeCards daily={daily} isWide={isWide} />
      <QuickTiles mistakes={mistakes} />
    </>
  )
  const standing = viewer ? (
    <>
      <ProgressStats numbers={numbers} />
      <StreakTile streak={numbers.streak} daily={daily} />
    </>
  ) : (
    <GuestProgressCard />
  )
  const playing = (
    <div className="mt-auto flex flex-col gap-2">
      {/* On top of the others, so that they stay in place when it comes. */}
      {activeRoomId && (
        <Button
          wide
          kind="secondary"
          data-key="home.resume_play"
          icon={<StonesTurning className="text-[1.4em]" />}
          onClick={() => navigation.push(`/play/${encodeURIComponent(activeRoomId)}`)}
        >
          {texts.returnToGame}
        </Button>
      )}
      {viewer && (
        <Button
          wide
          kind="secondary"
          data-key="home.open_records"
          icon={<ScrollText />}
          onClick={() => navigation.push('/game-records')}
        >
          {texts.myRecords}
        </Button>
      )}
      <Button wide size="large" data-key="home.open_play" className="font-display" icon={<TwoStones />} onClick={play}>
        {texts.startPlaying}
      </Button>
    </div>
  )
  return (
    <Page
      back={false}
      width={isWide ? 'full' : 'wide'}
      title={
        <span className="flex items-center gap-2">
          {/* On a wide screen it stands above the rail. */}
          {!isWide && <AppIcon size={30} />}
          {texts.kaloran}
        </span>
      }
      actions={<NotificationBell count={numbers.unreadCount ?? 0} />}
      onRefresh={refresh}
    >
      {isWide ? (
        <div className="my-auto grid w-full max-w-270 grid-cols-2 gap-6 self-center pb-14">
          <Column>{learning}</Column>
          <Column>
            {standing}
            {playing}
          </Column>
        </div>
      ) : (
        <>
          {learning}
          {standing}
          {playing}
        </>
      )}
    </Page>
  )
})

function Column({ children }: { children: ReactNode }) {
  return <div className="flex min-w-0 flex-col gap-4">{children}</div>
}

function NotificationBell({ count }: { count: number }) {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <IconButton
      data-key="home.open_notifications"
      label={texts.notifications}
      className="relative"
      onClick={() => navigation.push('/notifications')}
    >
      <Bell />
      {count > 0 && (
        <span className="absolute top-0.5 left-1/2 min-w-5 rounded-full bg-red px-1 text-center text-xs/5 font-semibold text-on-red">
          {count > 99 ? '99+' : count}
        </span>
      )}
    </IconButton>
  )
}

function QuickTiles({ mistakes }: { mistakes: number }) {
  const texts = useTexts()
  const { xToSolveAgain } = useOwnTexts(homeTexts)
  return (
    <div className="abreast gap-3">
      <QuickTile
        data-key="home.open_ladder"
        accent="ladder"
        icon={<Mountain />}
        title={texts.hubPuzzleClimb}
        subtitle={texts.advanceGroupByGroup}
        route="/ladder"
      />
      <QuickTile
        data-key="home.open_review"
        accent="review"
        icon={<RotateCcw />}
        title={texts.reviewQueue}
        subtitle={
          <Steady as={texts.strengthenMissedProblems}>
            {mistakes > 0 ? xToSolveAgain.replace('{count}', `${mistakes}`) : texts.strengthenMissedProblems}
          </Steady>
        }
        route="/review/queue"
      />
    </div>
  )
}

interface QuickTileProps {
  accent: AccentKind
  icon: ReactNode
  title: string
  subtitle: ReactNode
  route: string
  'data-key': string
}

function QuickTile({ accent, icon, title, subtitle, route, ...rest }: QuickTileProps) {
  const navigation = useNavigation()
  return (
    <AccentCard accent={accent} className="flex min-h-28 flex-col p-3" onTap={() => navigation.push(route)} {...rest}>
      <span className="flex w-full items-center justify-between">
        <AccentIconBadge icon={icon} accent={accent} />
        <ChevronRight aria-hidden className="size-5 text-muted" />
      </span>
      {/* Japanese has a long word here that must not break on a phone. */}
      <span className="mt-2 line-clamp-2 font-display text-lg/5.5 font-semibold [&:lang(ja)]:text-[min(1.125rem,3.9vw)]">
        {title}
      </span>
      <span className="mt-1 line-clamp-4 text-sm text-muted">{subtitle}</span>
    </AccentCard>
  )
}

export default HomePage
