import { ChevronRight, Flame, Grid3x3, LogIn, Percent, Puzzle, Trophy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { useGoldBalance, useGoldFeatures, useLearningDays } from '#features/gold/use-gold.ts'
import { rankLabel } from '#features/ranks/rank.ts'
import { AccentCard, AccentIconBadge, type AccentKind } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Coin } from '#ui/kit/coin.tsx'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import type { HomeDashboard } from './dashboard.ts'
import { homeTexts } from './texts.ts'

/** Where the player stands, in four numbers. */
export function ProgressStats({ numbers }: { numbers: HomeDashboard }) {
  const texts = useTexts()
  const { rating, winRate, problemsSolved, gamesPlayed } = numbers
  const rank = rating && /^\d+[kd]$/.test(rating) ? rankLabel(texts, rating) : rating
  return (
    <section
      aria-label={texts.learningProgress}
      data-key="home.open_progress_stats"
      className="abreast gap-2 [--abreast:4]"
    >
      <StatTile icon={<Trophy />} accent="ladder" value={rank} label={texts.goRank} />
      <StatTile
        icon={<Percent />}
        accent="progress"
        value={winRate === undefined ? undefined : `${Math.round(winRate * 100)}%`}
        label={texts.winRate}
      />
      <StatTile icon={<Puzzle />} accent="problems" value={problemsSolved} label={texts.solved} />
      <StatTile icon={<Grid3x3 />} accent="games" value={gamesPlayed} label={texts.games} />
    </section>
  )
}

interface StatTileProps {
  icon: ReactNode
  accent: AccentKind
  value: string | number | undefined
  label: string
}

function StatTile({ icon, accent, value, label }: StatTileProps) {
  const navigation = useNavigation()
  return (
    <AccentCard
      hapticOnTap
      accent={accent}
      className="flex flex-col items-center rounded-md px-1 py-3 text-accent-deep *:text-center"
      onTap={() => navigation.push('/progress')}
    >
      <span className="text-accent [&>svg]:size-5">{icon}</span>
      <span className="mt-1 line-clamp-2 font-display font-semibold">{value === '' ? '—' : (value ?? '—')}</span>
      <span className="line-clamp-2 text-xs text-muted">{label}</span>
    </AccentCard>
  )
}

/** How many days the player has kept at it. */
export const StreakTile = observer(function StreakTile({ streak }: { streak: number | undefined }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const days = useLearningDays()
  const own = useOwnTexts(homeTexts)
  const title =
    streak && streak > 1
      ? own.xDaysInARow.replace('{days}', `${streak}`)
      : streak === 1
        ? own.firstDay
        : texts.learningStreak
  return (
    <PressableSurface
      data-key="home.streak"
      className="raised flex min-w-0 flex-1 items-center gap-3 rounded-lg p-4"
      onTap={() => navigation.push('/streak')}
    >
      <span className="grid size-10 flex-none place-items-center rounded-full bg-amber-soft text-amber">
        <Flame aria-hidden className="size-5.5" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block font-display text-lg font-semibold">{title}</span>
        {days.data?.streakFreeze?.isProtected && <span className="block text-sm text-muted">{texts.protected}</span>}
      </span>
      <ChevronRight aria-hidden className="size-5 flex-none text-muted rtl:rotate-180" />
    </PressableSurface>
  )
})

/** The coins in the player's wallet, where there is one. */
export const GoldTile = observer(function GoldTile() {
  const texts = useTexts()
  const navigation = useNavigation()
  const { goldWallet } = useGoldFeatures()
  const { data } = useGoldBalance()
  if (!goldWallet) return null
  return (
    <PressableSurface
      data-key="home.gold"
      className="raised flex min-w-22 flex-none flex-col items-center justify-center gap-0.5 rounded-lg px-3 py-2"
      onTap={() => navigation.push('/gold')}
    >
      <Coin className="size-7!" />
      <span className="font-display text-lg/5.5 font-semibold tabular-nums">{data ?? '—'}</span>
      <span className="text-xs text-muted">{texts.coins}</span>
    </PressableSurface>
  )
})

/** In the place of numbers, for somebody who has none yet. */
export function GuestProgressCard() {
  const texts = useTexts()
  const navigation = useNavigation()
  const haptics = useService(hapticsProvider)
  return (
    <AppCard data-key="home.guest_progress" className="flex flex-col gap-3 rounded-lg p-4">
      <div className="flex items-start gap-3">
        <AccentIconBadge icon={<Trophy />} accent="ladder" />
        <div className="flex min-w-0 flex-col gap-1">
          <h2 className="font-semibold">{texts.signInToTrackYourProgress}</h2>
          <p className="text-sm text-muted">{texts.yourRankWinRateAndGame}</p>
        </div>
      </div>
      <Button
        kind="soft"
        size="small"
        className="self-end"
        icon={<LogIn />}
        data-key="home.guest_sign_in"
        onClick={() => {
          haptics.play('selection')
          navigation.push('/login')
        }}
      >
        {texts.signIn}
      </Button>
    </AppCard>
  )
}
