import { describeResult } from '#core/go/game-result.ts'
import { type BoardPoint, isSamePlace, type StoneColor } from '#core/go/stone.ts'
import { estimateLeadText } from '#features/estimate/lead-text.ts'
import { MoveQualityBadge } from '#ui/kit/game/move-quality.tsx'
import { useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import { type ReviewPhrases, useReviewPhrases } from '../phrases.ts'
import { whyNoEstimate } from './estimate-status.tsx'
import type { ReviewHeadlineProps } from './headline.tsx'
import { lossWords, pointText, standingOf } from './records.ts'
import type { ReviewController } from './review-controller.ts'
import type { SecondTry } from './second-try.ts'
import { workspaceTexts } from './texts.ts'

/** What there is to know about the position: the mistake to come, else who is ahead. */
export function useHeadline(
  review: ReviewController,
  names: Readonly<Record<StoneColor, string>>,
): ReviewHeadlineProps {
  const texts = useTexts()
  const phrases = useReviewPhrases()
  const say = useSay()
  const own = useOwnTexts(workspaceTexts)
  const { game, estimate, challenge, branch, keyMove, position, found, at, last } = review
  if (estimate) {
    // Steps along a line come by here: it is short, so that the board below stays where it is.
    if (estimate.isStale) return { title: own.positionChanged }
    const missing = whyNoEstimate(estimate)
    if (missing) return { title: texts.positionEstimate, text: say(missing) }
    if (estimate.result) return { title: estimateLeadText(estimate.result, texts) }
    return { title: texts.estimatingThePosition, text: texts.localAiEstimateIsForReference }
  }
  const size = game?.record.size ?? 19
  const pointOf = (point: BoardPoint | undefined) => pointText(point, size, texts)
  const standing = (winrateBlack: number | undefined) => {
    if (winrateBlack === undefined) return undefined
    const { standing, leader } = standingOf(winrateBlack)
    return phrases.standing(standing, leader && names[leader])
  }
  if (challenge) return challengeWords(challenge, texts, phrases, pointOf)
  if (branch?.line) {
    const { points, winrateBlack } = branch.line
    const played = game?.record.moves[branch.positions[0]!.moves.length]
    // The game may have ended there, or gone on with the same move.
    const isInstead = played && !isSamePlace(played.point, points[0])
    const title = isInstead ? phrases.instead : texts.recommendedMoveX
    return { title: title(pointOf(points[0])), text: standing(winrateBlack) }
  }
  const move = position?.move
  const playedBy = (who: Readonly<Record<StoneColor, string>>) =>
    move && phrases.playedAt(who[move.color], pointOf(move.point))
  // Whoever tries moves plays both sides.
  if (branch) return { title: review.triedMoves ? playedBy(texts) : texts.tryPlaySandbox }
  const result = at === last ? game?.result : undefined
  const [told, number] = keyMove && !result ? [keyMove, keyMove.moveNumber] : [move, at]
  const isHelped = told?.color === game?.viewer && game?.assistedMoves?.has(number)
  const help = isHelped ? own.afterHint : undefined
  if (keyMove && !result) {
    const { moveNumber, color, point, why, candidates } = keyMove
    const [best] = candidates
    const better = best && pointOf(best.points[0])
    const played = phrases.playedAt(names[color], pointOf(point))
    return {
      about: help ? `${played} · ${help}` : played,
      title: moveNumber === review.turningPoint ? phrases.turned : lossWords(keyMove, texts, phrases),
      text: better && phrases.why({ reason: why.reason, count: why.count, better, own: color === game?.viewer }),
      better,
      onBetter: best && (() => review.showLine(best)),
    }
  }
  return {
    about: result ? undefined : help,
    title: result ? say(describeResult(result)) : (playedBy(names) ?? texts.replayStart),
    text: result ? undefined : standing(found?.curve[at]?.winrateBlack),
  }
}

/** The question of a second try, and what came of it. */
function challengeWords(
  challenge: SecondTry,
  texts: ReturnType<typeof useTexts>,
  phrases: ReviewPhrases,
  pointOf: (point: BoardPoint | undefined) => string,
): ReviewHeadlineProps {
  const { keyMove, mode, recommendedFirst, choseRecommended, isMissed, isRepeated, found, line } = challenge
  const { moveNumber, grade } = keyMove
  const about = texts.moveX(moveNumber)
  const sameMove = grade === 'blunder' ? texts.thatWasTheGameBlunderTry : phrases.sameMistake
  const missed = isRepeated ? sameMove : phrases.notAmongTheBest
  if (mode === 'choice') {
    return { about, title: missed, text: texts.oneOfAAndBIs }
  }
  if (mode === 'demo') {
    const [better, game] = recommendedFirst ? ['A', 'B'] : ['B', 'A']
    return {
      about,
      title: choseRecommended ? texts.correctXIsTheAIsChoice(better!) : texts.xIsTheGameMoveThe(game!, better!),
      text: `${texts.gameMoveX(moveNumber)} · ${lossWords(keyMove, texts, { cost: texts.lostXPts })}`,
    }
  }
  if (found) {
    const moves = line.map(pointOf).join(' → ')
    return {
      about,
      title: texts.challengeSolvedFoundARecommendedMove,
      text: <span className="block truncate">{`${texts.aiRecommendedVariation}：${moves}`}</span>,
    }
  }
  if (isMissed) return { about, title: missed }
  const badge = <MoveQualityBadge quality={grade} />
  return grade === 'blunder'
    ? { about: badge, title: texts.blunderChallenge, text: texts.aMajorBlunderOccurredHereCan }
    : { about: badge, title: phrases.findBetter }
}
