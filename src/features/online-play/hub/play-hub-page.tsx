import { Bot, Check, LogIn } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { sessionControllerProvider } from '#features/account/session.ts'
import { RatingSummary } from '#features/ranks/rating-card.tsx'
import { useController } from '#ui/controller.ts'
import { AccentCard, AccentIconBadge } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { ListGroup, ListRow, RowBody } from '#ui/kit/list.tsx'
import { EmptyState, FormError } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useScreenLayout } from '#ui/layout.ts'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn, useReconnection } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useSay, useTexts } from '#ui/texts.ts'
import { QueueCard } from '../matchmaking/queue-card.tsx'
import { newPlayHub, type PlayHub } from './play-hub.ts'
import { SetupCard } from './setup-card.tsx'
import { hubTiles } from './tiles.ts'

/** The tab where games begin. */
const PlayHubPage = observer(function PlayHubPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  // A guest has one card only.
  const isWide = useScreenLayout().isWide && viewer !== undefined
  const locale = useAppLocale()
  const hub = useController((get) => newPlayHub(get, navigation, locale), locale)
  usePageReturn(hub.load)
  useReconnection(hub.load)

  const isFree = viewer && !hub.activeRoomId
  const before = viewer ? <RatingSummary /> : <GuestCard />
  const setup = isFree && <SetupCard hub={hub} />
  const running = (
    <>
      <ReturnToGame hub={hub} />
      <QueueCard queue={hub.queue} onOpen={hub.openSearch} />
      <Failure hub={hub} />
    </>
  )
  const tiles = isFree && <Tiles hub={hub} />
  return (
    <Page title={texts.play} back={false} width={isWide ? 'wide' : 'narrow'} onRefresh={viewer && hub.load}>
      {isWide ? (
        <div className="grid grid-cols-2 items-start gap-6">
          <div className="flex min-w-0 flex-col gap-4">
            {before}
            {setup}
          </div>
          <div className="flex min-w-0 flex-col gap-4">
            {running}
            {tiles}
          </div>
        </div>
      ) : (
        <>
          {running}
          {before}
          {setup}
          {tiles}
        </>
      )}
    </Page>
  )
})

const ReturnToGame = observer(function ReturnToGame({ hub }: { hub: PlayHub }) {
  const texts = useTexts()
  return (
    hub.activeRoomId && (
      <AccentCard
        accent="games"
        data-key="play.return_to_game"
        className="flex items-center gap-3 p-4"
        onTap={hub.returnToGame}
      >
        <RowBody
          icon={<StonesTurning className="text-[36px]" />}
          title={<b className="text-lg">{texts.returnToGame}</b>}
          subtitle={texts.youAlreadyHaveAGameIn}
          onward
        />
      </AccentCard>
    )
  )
})

const Failure = observer(function Failure({ hub }: { hub: PlayHub }) {
  const say = useSay()
  return hub.failure && <FormError data-key="play.error">{say(hub.failure)}</FormError>
})

const Tiles = observer(function Tiles({ hub }: { hub: PlayHub }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  return (
    <>
      <ListGroup>
        {hubTiles
          .filter(({ isFor }) => viewer && (isFor?.(viewer) ?? true))
          .map(({ key, label, icon: Icon, accent, leadsTo }) => {
            const isChosen = 'entry' in leadsTo && leadsTo.entry === hub.entry
            return (
              <ListRow
                key={key}
                data-key={key}
                aria-pressed={'entry' in leadsTo ? isChosen : undefined}
                icon={<AccentIconBadge icon={<Icon />} accent={accent} solid={isChosen} />}
                title={<span className={isChosen ? 'font-semibold' : undefined}>{texts[label]}</span>}
                end={'entry' in leadsTo && <Check aria-hidden className={isChosen ? 'text-primary' : 'invisible'} />}
                disabled={hub.isLocked}
                onClick={() => ('entry' in leadsTo ? hub.choose(leadsTo.entry) : navigation.push(leadsTo.path))}
              />
            )
          })}
      </ListGroup>
      <div
        className="grid transition-[grid-template-rows] duration-200 ease-out"
        style={{ gridTemplateRows: hub.entry === 'friend' ? '1fr' : '0fr' }}
      >
        <p className="overflow-hidden text-sm text-muted">{texts.createARoomSendTheRoom}</p>
      </div>
    </>
  )
})

function GuestCard() {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <AppCard data-key="play.guest">
      <EmptyState
        title={texts.signInToPlayOnline}
        text={texts.rankedQuickAndFriendGamesNeed}
        action={
          <div className="flex w-80 max-w-full flex-col gap-3">
            <Button
              wide
              data-key="play.guest.sign_in"
              icon={<LogIn />}
              onClick={() => navigation.push('/login?from=/play')}
            >
              {texts.signIn}
            </Button>
            <Button
              wide
              kind="secondary"
              data-key="play.guest.ai"
              icon={<Bot />}
              onClick={() => navigation.push('/ai/guest')}
            >
              {texts.playVsAi}
            </Button>
          </div>
        }
      />
    </AppCard>
  )
}

export default PlayHubPage
