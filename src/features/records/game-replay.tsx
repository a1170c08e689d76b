import { useMemo, useState } from 'react'
import { describeResult } from '#core/go/game-result.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import type { Answer } from '#ui/answer.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { type KeptGame, profilesIn, show } from './kept-game.ts'
import { RecordReplay } from './record-replay.tsx'

interface GameReplayProps {
  readonly answer: Answer<KeptGame>
  /** Said when there is no such game for this person. */
  readonly missing: string
  /** Shown first: the board before the first move, or how it ended. */
  readonly from: 'start' | 'end'
  readonly onReport?: () => void
  readonly back?: string | false
  readonly onPlay?: () => void
}

const refusals = ['GAME_RECORD_NOT_FOUND', 'GAME_SHARE_NOT_FOUND']

/** A kept game on its board, or a clear word why there is none. */
export function GameReplay({ answer, missing, from, onReport, back, onPlay }: GameReplayProps) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { data: game, error, state, refresh } = answer
  const replayed = useMemo(() => game && show(game), [game])
  const last = replayed ? replayed.positions.length - 1 : 0
  const [chosen, setChosen] = useState<number>()
  const at = Math.min(chosen ?? (from === 'end' ? last : 0), last)
  const common = { back, onGo: setChosen, onReport: last > 0 ? onReport : undefined, onPlay }
  if (!game) {
    if (state !== 'failed') return <RecordReplay {...common} />
    const isMissing = refusals.includes(apiErrorCode(error) ?? '')
    return isMissing ? (
      <RecordReplay {...common} failure={missing} />
    ) : (
      <RecordReplay {...common} failure={texts.couldNotLoadThisRecordTry} onRetry={refresh} />
    )
  }
  if (!replayed) {
    const failure = game.sgf ? texts.thisRecordCannotBeReplayed : texts.thisRecordHasNoReplayableSgf
    return <RecordReplay {...common} failure={failure} />
  }
  const { stones, move } = replayed.positions[at]!
  const profiles = profilesIn(game)
  const playerOf = (color: StoneColor) => {
    const profile = profiles[color]
    const name = game.names[color] ?? replayed.record[`${color}Player`]
    return { name, onOpen: profile ? () => navigation.push(profile) : undefined }
  }
  return (
    <RecordReplay
      {...common}
      record={{
        boardSize: replayed.record.size,
        players: { black: playerOf('black'), white: playerOf('white') },
        stones,
        lastMove: move?.point,
        at,
        last,
        result: game.result && say(describeResult(game.result)),
        notice: game.isAssessment ? texts.aiRankAssessmentForReferenceOnly : undefined,
      }}
    />
  )
}
