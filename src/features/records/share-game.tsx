import { observer } from 'mobx-react-lite'
import { useEffect, useMemo, useState } from 'react'
import { describeResult, parseResultWinner } from '#core/go/game-result.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { ruleNames } from '#core/l10n/rule-names.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { gradeLevelLabel } from '#features/problems/cards/grades.ts'
import { userApiProvider } from '#features/social/user-api.ts'
import { useAnswer } from '#ui/answer.ts'
import { useDayText } from '#ui/day-text.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { type KeptGame, keptGamesProvider, replay } from './kept-game.ts'
import { type PlayerPictures, playerPictures } from './player-pictures.ts'
import { type PosterLink, posterLink } from './poster-link.ts'
import { type ResultPosterData, ShareResult } from './result-poster.tsx'

interface ShareGameProps {
  readonly recordId: string
  readonly open: boolean
  readonly onClose: () => void
  /** Whether the backend gives links to games. */
  readonly mayShare?: boolean | undefined
}

/** Shows the poster of a kept game and hands it on as a picture. */
export function ShareGame(props: ShareGameProps) {
  return props.open && <Poster {...props} />
}

const Poster = observer(function Poster({ recordId, open, onClose, mayShare = true }: ShareGameProps) {
  const games = useService(keptGamesProvider)
  const { data: game, state, refresh } = useAnswer(['game-record', recordId], () => games.find(recordId))
  const data = usePosterData(game)
  const [link, setLink] = useState<PosterLink>()
  useEffect(() => {
    let isGone = false
    void posterLink(mayShare ? games : undefined, recordId).then((found) => isGone || setLink(found))
    return () => {
      isGone = true
    }
  }, [games, recordId, mayShare])
  return (
    <ShareResult
      open={open}
      onClose={onClose}
      recordId={recordId}
      game={data}
      link={link}
      mayShare={mayShare}
      onRetry={state === 'failed' ? refresh : undefined}
    />
  )
})

/** Everything that the poster tells, in words; nothing until the game and the players' pictures are there. */
function usePosterData(game: KeptGame | undefined): ResultPosterData | undefined {
  const texts = useTexts()
  const say = useSay()
  const { day } = useDayText()
  const replayed = useMemo(() => game && replay(game), [game])
  const { viewer } = useService(sessionControllerProvider)
  const users = useService(userApiProvider)
  const [pictures, setPictures] = useState<PlayerPictures>()
  useEffect(() => {
    let isGone = false
    if (game) void playerPictures(game, viewer, users).then((found) => isGone || setPictures(found))
    return () => {
      isGone = true
    }
  }, [game, viewer, users])
  if (!game || !pictures) return undefined
  const record = replayed?.record
  const playerOf = (color: StoneColor) => {
    const rank = record?.[`${color}Rank`]
    return { name: game.names[color], rank: rank && gradeLevelLabel(texts, rank), avatarUrl: pictures[color] }
  }
  const winner = parseResultWinner(game.result)
  return {
    black: playerOf('black'),
    white: playerOf('white'),
    winner: winner === 'draw' ? undefined : winner,
    result: say(describeResult(game.result)),
    boardSize: record?.size ?? game.boardSize ?? 19,
    handicap: record?.firstStones.length ?? 0,
    moveCount: record?.moves.length ?? 0,
    rules: record && texts[ruleNames[record.rules]],
    komi: record && `${record.komi}`,
    date: game.playedAt && day(game.playedAt),
  }
}
