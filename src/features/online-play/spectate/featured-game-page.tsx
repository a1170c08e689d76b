import { observer } from 'mobx-react-lite'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { durationText } from './featured-game.ts'
import { type FeaturedGame, featuredGamesProvider } from './featured-service.ts'
import { Replay } from './replay.ts'
import { ReplayView } from './replay-view.tsx'

export default function FeaturedGamePage({ featuredId }: { featuredId: string }) {
  const texts = useTexts()
  const locale = useAppLocale()
  const games = useService(featuredGamesProvider)
  const answer = useAnswer(['featured-games', 'game', featuredId, locale], () => games.game(featuredId, locale))
  if (answer.data) return <Playing key={answer.data.summary.id} game={answer.data} />
  return (
    <PageBackground className="flex h-full flex-col">
      <AppBar title={texts.featuredGame} back="/spectate" />
      <Answered answer={answer}>
        {() => <EmptyState feeling="resting" title={texts.thisGameIsNoLongerAvailable} />}
      </Answered>
    </PageBackground>
  )
}

const Playing = observer(function Playing({ game }: { game: FeaturedGame }) {
  const texts = useTexts()
  const replay = useController(() => new Replay(game))
  const { longThinkMs } = replay
  return (
    <ReplayView
      game={{ ...game.summary, moveCount: replay.last }}
      position={replay.position}
      cursor={replay.cursor}
      onGo={replay.go}
      autoplay={replay.autoplay}
      onAutoplay={replay.toggleAutoplay}
      speed={replay.speed}
      onSpeed={replay.changeSpeed}
      clocks={replay.clocks}
      moveInfo={moveInfo(texts, replay)}
      longThink={longThinkMs === undefined ? undefined : texts.longThinkX(durationText(longThinkMs, texts))}
    />
  )
})

/** Only what is known: where nobody has noted the time, the move alone is told. */
function moveInfo(texts: AppLocalizations, { cursor, move }: Replay): string {
  if (!move) return texts.startOfGame
  const { thinkMs, thinkMsExact, isPass } = move
  if (thinkMs <= 0) return isPass ? [texts.moveX(cursor), texts.pass].join(' · ') : texts.moveX(cursor)
  const duration = durationText(thinkMs, texts)
  const time = thinkMsExact ? duration : texts.aboutX(duration)
  return isPass ? texts.moveXPassX(cursor, time) : texts.replayMoveTime(cursor, time)
}
