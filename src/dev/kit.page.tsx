import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import {
  Bell,
  BookOpen,
  ChevronLeft,
  ChevronRight,
  Globe,
  LogOut,
  Mountain,
  Palette,
  Play,
  Puzzle,
  Search,
  Swords,
  Trash2,
  Vibrate,
} from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { Container } from '#core/container.ts'
import { BoardView } from '#ui/board/board-view.tsx'
import { AccentCard, AccentChip, AccentIconBadge, type AccentKind, AccentProgressBar } from '#ui/kit/accent.tsx'
import { AppIcon } from '#ui/kit/app-icon.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { ActionBar, AppCard } from '#ui/kit/card.tsx'
import { RatingChart } from '#ui/kit/charts/rating-chart.tsx'
import { WinRateChart, WinRateStrip } from '#ui/kit/charts/win-rate-chart.tsx'
import { ChoiceChips, SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { SelectRow } from '#ui/kit/fields/select-row.tsx'
import { Slider } from '#ui/kit/fields/slider.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { TextArea, TextField } from '#ui/kit/fields/text-field.tsx'
import { Celebration, Confetti, Starburst } from '#ui/kit/game/celebration.tsx'
import { type MoveQuality, MoveQualityBadge } from '#ui/kit/game/move-quality.tsx'
import { PlayerCard } from '#ui/kit/game/player-card.tsx'
import { LaunchOverlay } from '#ui/kit/launch/launch-overlay.tsx'
import { StoneDuel } from '#ui/kit/launch/stone-duel-view.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { CenteredMessage, EmptyState, ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Dialog, Sheet } from '#ui/kit/overlay/dialog.tsx'
import { HintButton } from '#ui/kit/overlay/hint.tsx'
import { MenuButton } from '#ui/kit/overlay/menu.tsx'
import { SnackBarHost } from '#ui/kit/overlay/snack-bar-host.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { PagedList } from '#ui/kit/paged-list-view.tsx'
import { GroupAvatar, LadderAvatar, PlayerAvatar, RecordPlayerAvatar } from '#ui/kit/picture/avatar.tsx'
import { SharePicture } from '#ui/kit/picture/share-picture.tsx'
import { PressScaleTap } from '#ui/kit/pressable.tsx'
import { RepeatButton } from '#ui/kit/repeat-button.tsx'
import { SkeletonRows, SkeletonTiles } from '#ui/kit/skeleton.tsx'
import { Tabs } from '#ui/kit/tabs.tsx'
import { Services, useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { Stage } from './stage.tsx'

const queries = new QueryClient()

/** Every piece of the kit. "&part=lists" opens one of the parts below. */
export default function KitPage() {
  return (
    <Stage>
      <QueryClientProvider client={queries}>
        <Pieces />
        <SnackBarHost />
      </QueryClientProvider>
    </Stage>
  )
}

const parts: Record<string, () => ReactNode> = {
  buttons: Buttons,
  fields: Fields,
  accents: Accents,
  lists: Lists,
  overlays: Overlays,
  states: States,
  paged: Paged,
  launch: Launch,
  games: Games,
  charts: Charts,
}

function Pieces() {
  const asked = new URLSearchParams(location.search).get('part')
  const [part, setPart] = useState(asked && asked in parts ? asked : 'buttons')
  const texts = useTexts()
  const Part = parts[part]!
  return (
    <Page
      title={texts.settings}
      actions={
        <>
          <IconButton label="Search">
            <Search />
          </IconButton>
          <MenuButton
            items={[
              { label: texts.retry, icon: <Play />, onSelect: () => {} },
              { label: texts.signOut, icon: <LogOut />, onSelect: () => {}, danger: true },
            ]}
          />
        </>
      }
      footer={
        <ActionBar docked>
          <Button kind="secondary" className="flex-1">
            {texts.cancel}
          </Button>
          <Button className="flex-1">{texts.confirm}</Button>
        </ActionBar>
      }
    >
      <ChoiceChips
        label="Parts"
        value={part}
        onValueChange={setPart}
        choices={Object.keys(parts).map((value) => ({ value, label: value }))}
      />
      <Part />
    </Page>
  )
}

function Buttons() {
  const texts = useTexts()
  return (
    <>
      <AppCard className="flex flex-col gap-4 p-4">
        <h2 className="font-display text-lg font-semibold">{texts.backToHome}</h2>
        <p className="text-muted">{texts.couldntLoadTryAgain}</p>
        <div className="flex flex-wrap gap-3">
          <Button icon={<Play />}>{texts.confirm}</Button>
          <Button kind="secondary">{texts.cancel}</Button>
          <Button kind="soft">{texts.retry}</Button>
          <Button kind="quiet">{texts.more}</Button>
          <Button kind="danger" icon={<Trash2 />}>
            {texts.signOut}
          </Button>
          <Button busy>{texts.loading}</Button>
          <Button disabled>{texts.confirm}</Button>
        </div>
        <div className="flex flex-wrap items-center gap-3">
          <Button size="small">{texts.confirm}</Button>
          <Button size="large" kind="soft">
            {texts.confirm}
          </Button>
          <IconButton kind="raised" label="Bell">
            <Bell />
          </IconButton>
        </div>
      </AppCard>
      <ActionBar>
        <Button wide>{texts.confirm}</Button>
      </ActionBar>
    </>
  )
}

function Fields() {
  const texts = useTexts()
  const [name, setName] = useState('')
  const [size, setSize] = useState(19)
  const [volume, setVolume] = useState(60)
  return (
    <>
      <AppCard className="flex flex-col gap-4 p-4">
        <TextField
          label={texts.displayName}
          value={name}
          onValueChange={setName}
          hint={texts.retry}
          placeholder="Kaloran"
        />
        <TextField
          label={texts.password}
          type="password"
          value={name}
          onValueChange={setName}
          error={texts.couldntLoadTryAgain}
        />
        <TextArea label={texts.displayName} value={name} onValueChange={setName} />
      </AppCard>
      <AppCard className="flex flex-col gap-4 p-4">
        <SegmentedControl
          label="Size"
          value={size}
          onValueChange={setSize}
          choices={[9, 13, 19].map((value) => ({ value, label: `${value} × ${value}` }))}
        />
        <Slider label="Volume" min={0} max={100} value={volume} onValueChange={setVolume} />
      </AppCard>
    </>
  )
}

const accents: readonly AccentKind[] = ['ai', 'challenge', 'games', 'ladder', 'learn', 'problems', 'progress', 'review']

function Accents() {
  const texts = useTexts()
  return (
    <>
      <AccentCard accent="problems" className="flex items-center gap-3 p-3" onTap={() => {}} hapticOnTap>
        <AccentIconBadge icon={<Puzzle />} accent="problems" size={108} />
        <span className="flex flex-col gap-1">
          <span className="font-semibold">{texts.loadingTodaysEightProblems}</span>
          <span className="text-sm text-muted">{texts.couldntLoadTryAgain}</span>
        </span>
      </AccentCard>
      <div className="grid grid-cols-2 gap-3">
        {(['ladder', 'review'] as const).map((accent) => (
          <AccentCard key={accent} accent={accent} className="min-h-28 p-3" onTap={() => {}}>
            <AccentIconBadge icon={accent === 'ladder' ? <Mountain /> : <BookOpen />} accent={accent} />
            <p className="mt-2 font-semibold">{texts.backToHome}</p>
            <p className="text-sm text-muted">{texts.retry}</p>
          </AccentCard>
        ))}
      </div>
      <AppCard className="grid grid-cols-4 gap-4 p-4">
        {accents.map((accent) => (
          <div key={accent} className="flex flex-col items-center gap-3">
            <AccentIconBadge icon={<Swords />} accent={accent} />
            <AccentIconBadge icon={<Swords />} accent={accent} solid />
            <AccentChip accent={accent}>{accent}</AccentChip>
          </div>
        ))}
      </AppCard>
      <AppCard className="flex flex-col gap-4 p-4">
        <AccentProgressBar value={0.62} />
        <AccentProgressBar value={0.3} accent="learn" height={14} />
        <div className="flex flex-wrap items-center gap-3">
          <PlayerAvatar name="Honoka" size={48} />
          <PlayerAvatar name="  申真谞" />
          <PlayerAvatar name="" />
          <GroupAvatar initial="k" />
          <LadderAvatar displayName="👩‍🚀 stella" />
          <RecordPlayerAvatar name="takeo" black />
          <RecordPlayerAvatar name="Iyama" black={false} />
        </div>
      </AppCard>
    </>
  )
}

function Lists() {
  const texts = useTexts()
  const [sound, setSound] = useState(true)
  const [haptics, setHaptics] = useState(false)
  const [scheme, setScheme] = useState('system')
  return (
    <>
      <ListGroup title={texts.settings} note={texts.couldntLoadTryAgain}>
        <SelectRow
          icon={<Palette />}
          title={texts.theme}
          value={scheme}
          onValueChange={setScheme}
          choices={['system', 'blue', 'warm', 'dark'].map((value) => ({ value, label: value }))}
        />
        <SwitchRow icon={<Bell />} title={texts.notifications} checked={sound} onCheckedChange={setSound} />
        <SwitchRow
          icon={<Vibrate />}
          title={texts.confirmBeforeMove}
          subtitle={texts.tapTheSamePointAgainToConfirm}
          checked={haptics}
          onCheckedChange={setHaptics}
        />
        <ListRow icon={<Globe />} title={texts.language} value="English" onClick={() => {}} />
        <ListRow icon={<LogOut />} title={texts.signOut} tone="danger" onClick={() => {}} end={<span />} />
      </ListGroup>
      <ListGroup>
        <ListRow
          icon={<PlayerAvatar name="Honoka" />}
          title="Honoka"
          subtitle="3 dan"
          end={<AccentChip accent="games">12–4</AccentChip>}
        />
        <ListRow icon={<PlayerAvatar name="Shin" />} title="Shin" subtitle="5 kyu" value="12:04" />
      </ListGroup>
    </>
  )
}

function Overlays() {
  const texts = useTexts()
  const snackBars = useService(snackBarsProvider)
  const [ask, question] = useConfirm()
  const [open, setOpen] = useState<'dialog' | 'sheet'>()
  return (
    <AppCard className="flex flex-col gap-4 p-4">
      <Button
        data-key="ask"
        onClick={async () => {
          const yes = await ask({
            title: texts.signOutAsk,
            message: texts.couldntLoadTryAgain,
            confirm: texts.signOut,
            danger: true,
          })
          snackBars.show(yes ? texts.signOut : texts.cancel)
        }}
      >
        Confirm
      </Button>
      <Button data-key="dialog" onClick={() => setOpen('dialog')}>
        Dialog
      </Button>
      <Button data-key="sheet" onClick={() => setOpen('sheet')}>
        Sheet
      </Button>
      <Button
        data-key="snack"
        kind="secondary"
        onClick={() =>
          snackBars.show([texts.couldntLoadTryAgain, texts.backToHome], { label: texts.retry, run: () => {} })
        }
      >
        Snack bar
      </Button>
      <PressScaleTap onTap={() => {}} className="rounded-md bg-surface-mid p-4">
        Press
      </PressScaleTap>
      <HintButton hint={texts.eachWinAdds911Points} />
      <Dialog
        open={open === 'dialog'}
        onClose={() => setOpen(undefined)}
        title={texts.yourRankWinRateAndGame}
        actions={<Button onClick={() => setOpen(undefined)}>{texts.close}</Button>}
      >
        {texts.couldntLoadTryAgain}
      </Dialog>
      <Sheet open={open === 'sheet'} onClose={() => setOpen(undefined)} title={texts.more}>
        <div className="flex flex-col gap-4 px-4">
          <p className="text-muted">{texts.yourRankWinRateAndGame}</p>
          <Button wide onClick={() => setOpen(undefined)}>
            {texts.close}
          </Button>
        </div>
      </Sheet>
      {question}
    </AppCard>
  )
}

function States() {
  const texts = useTexts()
  const [tab, setTab] = useState<'empty' | 'error' | 'loading'>('empty')
  return (
    <>
      <AppCard>
        <Tabs
          value={tab}
          onValueChange={setTab}
          tabs={[
            {
              value: 'empty',
              label: texts.myRecords,
              view: (
                <EmptyState
                  title={texts.noFeaturedGamesYetCheckBack}
                  text={texts.yourRankWinRateAndGame}
                  action={<Button>{texts.backToHome}</Button>}
                />
              ),
            },
            { value: 'error', label: texts.winRate, view: <ErrorState onRetry={() => {}} /> },
            { value: 'loading', label: texts.more, view: <LoadingState /> },
          ]}
        />
      </AppCard>
      <AppCard>
        <CenteredMessage>{texts.couldntLoadTryAgain}</CenteredMessage>
      </AppCard>
      <AppCard>
        <SkeletonRows rows={2} />
      </AppCard>
      <SkeletonTiles tiles={2} />
    </>
  )
}

function Launch() {
  const [run, setRun] = useState(0)
  return (
    <AppCard className="flex flex-col gap-4 p-4">
      <Button data-key="launch_again" onClick={() => setRun(run + 1)}>
        Again
      </Button>
      {run > 0 && (
        <Services key={run} value={new Container()}>
          <LaunchOverlay ready>{null}</LaunchOverlay>
        </Services>
      )}
      <div className="grid grid-cols-3 gap-2">
        {[0.2, 0.45, 0.7, 0.85, 1, 1.3].map((clock) => (
          <div key={clock} className="aspect-square overflow-hidden rounded-md">
            <StoneDuel clock={clock} />
          </div>
        ))}
      </div>
    </AppCard>
  )
}

function ShareCard() {
  const [open, setOpen] = useState(false)
  return (
    <AppCard className="p-4">
      <Button data-key="card" kind="secondary" onClick={() => setOpen(true)}>
        Share a card
      </Button>
      <SharePicture
        open={open}
        onClose={() => setOpen(false)}
        title="Game result"
        fileName={() => 'kaloran.png'}
        shareKey="card.share"
      >
        <div className="page-background flex h-full flex-col items-center gap-3 p-5">
          <h2 className="font-display text-3xl font-semibold">B+2.5 · 中押し勝ち</h2>
          <div className="w-56">
            <BoardView
              boardSize={9}
              stones={[{ column: 4, row: 4, color: 'black' }]}
              perspective={false}
              cornerRadius={8}
            />
          </div>
          <PlayerCard black name="Honoka" line="3 dan" isTurn remainingMs={60_000} />
          <AppIcon size={40} />
        </div>
      </SharePicture>
    </AppCard>
  )
}

function Games() {
  const [seconds, setSeconds] = useState(14)
  const [run, setRun] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setSeconds((left) => (left > 0 ? left - 1 : 14)), 1000)
    return () => clearInterval(timer)
  }, [])
  return (
    <>
      <div className="grid grid-cols-2 gap-3">
        <PlayerCard black name="Honoka" line="3 dan · Singapore" isTurn remainingMs={seconds * 1000} periods={3} />
        <PlayerCard
          black={false}
          alignEnd
          name="A player with a long name"
          line="12 kyu"
          isTurn={false}
          remainingMs={301_000}
          badge="Offline"
          onTap={() => {}}
        />
      </div>
      <AppCard className="relative flex h-60 flex-col justify-end p-4">
        {run > 0 && [
          <Celebration key={run} outcome={run % 4 === 2 ? 'draw' : 'win'} resultId={String(run)} label="Won" />,
          run % 4 === 3 && <Starburst key={`star ${run}`} />,
          run % 4 === 0 && <Confetti key={`confetti ${run}`} />,
        ]}
        <Button data-key="celebrate" onClick={() => setRun(run + 1)}>
          Celebrate
        </Button>
      </AppCard>
      <ShareCard />
    </>
  )
}

const winRates = Array.from({ length: 81 }, (_, move) => ({
  move,
  winRate: move > 30 && move < 36 ? undefined : 0.5 + 0.4 * Math.sin(move / 9) * Math.cos(move / 23),
}))
const grades: readonly MoveQuality[] = [
  'divine',
  'brilliant',
  'best',
  'book',
  'good',
  'inaccuracy',
  'mistake',
  'blunder',
]

function Charts() {
  const [move, setMove] = useState(40)
  return (
    <>
      <AppCard className="flex flex-col gap-4 p-4">
        <WinRateChart
          label="Win rate"
          points={winRates}
          last={80}
          current={move}
          marked={new Set([12, 25, 52])}
          blunders={new Set([52])}
          onMove={setMove}
          className="h-40"
        />
        <WinRateStrip
          label="Moves"
          points={winRates}
          last={80}
          current={move}
          onMove={setMove}
          marks={grades.map((quality, index) => ({ move: 6 + 9 * index, quality }))}
        />
        <div className="flex flex-wrap items-center gap-2">
          {grades.map((quality) => (
            <MoveQualityBadge key={quality} quality={quality} animate />
          ))}
          {grades.map((quality) => (
            <MoveQualityBadge key={quality} quality={quality} compact />
          ))}
        </div>
        <div className="flex items-center justify-center gap-4">
          <RepeatButton label="Back" disabled={move === 0} onStep={() => setMove((now) => now - 1)}>
            <ChevronLeft />
          </RepeatButton>
          <span className="w-8 text-center tabular-nums">{move}</span>
          <RepeatButton label="On" disabled={move === 80} onStep={() => setMove((now) => now + 1)}>
            <ChevronRight />
          </RepeatButton>
        </div>
      </AppCard>
      <AppCard className="p-4">
        <RatingChart
          label="Rating"
          points={[1480, 1512, 1498, 1530, 1900, 1912, 1890, 1925, 1960].map((rating, index) => ({
            rating,
            byGame: index !== 4,
          }))}
        />
      </AppCard>
    </>
  )
}

function Paged() {
  const list = usePagedList<number, number>({
    key: ['kit', 'paged'],
    load: async (from = 0) => {
      await new Promise((done) => setTimeout(done, 600))
      if (from === 60 && Math.random() < 0.5) throw new Error('Once in a while')
      return { items: Array.from({ length: 20 }, (_, n) => from + n), next: from < 100 ? from + 20 : null }
    },
    keyOf: Number,
  })
  return (
    <AppCard>
      <PagedList
        list={list}
        keyOf={Number}
        row={(item) => <ListRow title={`Game ${item + 1}`} subtitle="B+2.5" />}
        empty={null}
      />
    </AppCard>
  )
}
