import { observer } from 'mobx-react-lite'
import { useEffect, useReducer, useState } from 'react'
import type { Get } from '#core/container.ts'
import { positionEstimatorProvider } from '#core/engine/estimate/estimator.ts'
import { strongestEngineProvider } from '#core/engine/offline-engines.ts'
import { EngineTable } from '#core/engine/table.ts'
import { komiText } from '#core/go/rules.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { ruleNames } from '#core/l10n/rule-names.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { LoadingDuel } from '#ui/kit/launch/loading-duel.tsx'
import { EmptyState, ErrorState } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { useHoldBack, useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import type { ReviewAnalysis } from '../analysis.ts'
import { gameAnalysesProvider, type ReviewMode } from '../analysis-service.ts'
import { BeforeAnalysis } from '../guided/before-analysis.tsx'
import { CoachButton } from '../guided/coach-button.tsx'
import { GuidedReviewScreen } from '../guided/guided-review-screen.tsx'
import { type GuidedGame, mistakesToStopAt } from '../guided/plan.ts'
import { useReviewCoach } from '../guided/use-review-coach.ts'
import type { ReviewShelf } from '../kept-review.ts'
import type { GameToReview, ReviewedGame } from '../reviewed-game.ts'
import { RulesDialog } from '../rules-dialog.tsx'
import type { MistakeKeeper } from '../save-problem.ts'
import { AnalysisRequest } from './analysis-request.tsx'
import { DrawerContent } from './drawer-content.tsx'
import { MovePicker } from './move-picker.tsx'
import { ReviewBar } from './review-bar.tsx'
import { ReviewController } from './review-controller.ts'
import { ReviewWorkspace } from './review-workspace.tsx'
import { workspaceTexts } from './texts.ts'

interface ReviewPageProps {
  readonly load: (get: Get) => Promise<GameToReview>
  /** The server keeps the game and analyses it; else this device does. */
  readonly isKept: boolean
  /** Where it keeps what it finds. */
  readonly shelf?: ((get: Get) => ReviewShelf) | undefined
  readonly firstMove?: number | undefined
  /** The analysis stands open at once. */
  readonly showsAnalysis?: boolean | undefined
  readonly onShare?: ((game: ReviewedGame, analysis: ReviewAnalysis) => void) | undefined
  readonly keeper?: ((get: Get) => MistakeKeeper) | undefined
  /** The game can be judged anew by its own rules, too; the card of a key move then stays where it is. */
  readonly canRejudge?: boolean
  /** Said when there is no such game for this person. */
  readonly missing?: string | undefined
  /** Where the way back leads to when nothing lies below. */
  readonly back?: string | undefined
}

/** The review of a finished game. */
export const ReviewPage = observer(function ReviewPage({
  load,
  isKept,
  shelf,
  firstMove,
  back,
  missing,
  keeper,
  ...rest
}: ReviewPageProps) {
  const review = useController(
    (get) =>
      new ReviewController(
        {
          load: () => load(get),
          keeper: keeper?.(get),
          analyses: isKept ? get(gameAnalysesProvider) : undefined,
          shelf: shelf?.(get),
          table: new EngineTable(get(strongestEngineProvider), 'Review.engine'),
          estimator: get(positionEstimatorProvider),
          lifecycle: get(lifecycleProvider),
          sounds: get(soundEffectsProvider),
          haptics: get(hapticsProvider),
        },
        firstMove,
      ),
  )
  const { load: state, game } = review
  if (state === 'ready' && game)
    return <Workspace review={review} game={game} back={back} firstMove={firstMove} {...rest} />
  return <Waiting review={review} back={back} missing={missing} />
})

interface WaitingProps extends Pick<ReviewPageProps, 'back' | 'missing'> {
  readonly review: ReviewController
}

/** The page until there is a game to show. */
const Waiting = observer(function Waiting({ review, back, missing }: WaitingProps) {
  const texts = useTexts()
  const { load, open } = review
  return (
    <PageBackground className="flex h-full flex-col" data-key="review.page">
      <AppBar title={texts.gameReview} back={back ?? '/game-records'} />
      {load === 'loading' && <LoadingDuel text={texts.coachReviewPhase('loading')} className="flex-1" />}
      {load === 'empty' && <EmptyState feeling="puzzled" title={texts.thisRecordHasNoReplayableSgf} />}
      {load === 'missing' && <EmptyState feeling="puzzled" title={missing} />}
      {load === 'loadError' && <ErrorState text={texts.couldNotLoadThisRecordTry} onRetry={open} />}
      {load === 'parseError' && <ErrorState text={texts.thisRecordCannotBeReplayed} onRetry={open} />}
    </PageBackground>
  )
})

type Above = 'rules' | 'moves' | 'request'

interface WorkspaceProps
  extends Pick<ReviewPageProps, 'showsAnalysis' | 'onShare' | 'back' | 'canRejudge' | 'firstMove'> {
  readonly review: ReviewController
  readonly game: ReviewedGame
}

const Workspace = observer(function Workspace(props: WorkspaceProps) {
  const { review, game, showsAnalysis = false, onShare, back, firstMove, canRejudge = false } = props
  const texts = useTexts()
  const snackBars = useService(snackBarsProvider)
  const navigation = useNavigation()
  const { analysis, found, mode, suggesting } = review
  const [above, setAbove] = useState<Above>()
  const [isList, setList] = useState(false)
  const isAside = mode !== 'browse'
  useHoldBack(isAside, review.stepOut)
  const [isOpen, setOpen] = useState(false)
  const [boardCalls, callBoard] = useReducer((calls: number) => calls + 1, 0)
  // Judged by other rules the game has no mistakes to stop at.
  const guided = analysis?.own && gameToLead(game, analysis.own, analysis.analysisId)
  // Whoever wants to see one move, or what cost the most, or is busy with the board, is not led away from it.
  const isBusy = firstMove !== undefined || analysis?.isOutOfQuota || isAside || above
  const [coach, isGuided] = useReviewCoach(game, {
    mayBegin: guided !== undefined && !isBusy,
    mayPrepare: analysis !== undefined && analysis.state !== 'lookingUp',
  })
  // Whoever came for the analysis gets to see it, mistakes on the board; and everybody why there is none.
  const hasNews =
    analysis?.state === 'error' || analysis?.isOutOfQuota || (showsAnalysis && found !== undefined && !guided)
  useEffect(() => setOpen(Boolean(hasNews)), [hasNews])
  // What is tried is tried on the board.
  useEffect(() => {
    if (isAside) setOpen(false)
  }, [isAside])
  if (!analysis) return null
  const close = () => setAbove(undefined)
  const nameOf = (color: StoneColor) => game.names[color] ?? texts[color]
  const names = { black: nameOf('black'), white: nameOf('white') }
  const told = game.viewer ? { ...names, [game.viewer]: texts.you } : names
  const request = () => {
    if (analysis.isKept) setAbove('request')
    else void analysis.request()
  }
  const keep = async () => {
    const keeper = await review.keep(texts)
    if (keeper) snackBars.show(keeper.said, () => navigation.push(keeper.place), 'showMe')
    else if (review.keeping.error) snackBars.show('couldNotSaveThisProblemTry')
  }
  const { tried, trying } = analysis
  const rules = tried ?? game.record
  const isRecalculated = tried !== undefined && trying === 'no'
  const share = onShare && (() => analysis.own && onShare(game, analysis.own))
  const choice = (
    <AnalysisRequest
      open={above === 'request'}
      onClose={close}
      modes={analysis.modes}
      onChoose={(mode?: ReviewMode) => {
        close()
        void analysis.request(mode)
      }}
    />
  )
  if (isGuided) {
    return (
      <>
        {guided ? (
          <GuidedReviewScreen game={guided} coach={coach} onShare={share} />
        ) : (
          <BeforeAnalysis review={review} analysis={analysis} coach={coach} onAnalyse={request} />
        )}
        {choice}
      </>
    )
  }
  return (
    <>
      <ReviewWorkspace
        review={review}
        names={told}
        bar={
          <ReviewBar
            names={names}
            profiles={game.profiles}
            coach={analysis.canRequest && <CoachButton coach={coach} />}
            isReady={found !== undefined}
            onTooEarly={() => snackBars.show(workspaceTexts.needsAnalysis)}
            isScoring={trying === 'running'}
            back={back}
            onBack={isAside ? review.stepOut : undefined}
            onShare={share}
            onRejudge={canRejudge ? () => void analysis.tryRules(game.record.rules, game.record.komi, true) : undefined}
            onRules={() => setAbove('rules')}
            onSuggestions={review.toggleSuggestions}
            hasSuggestions={review.wantsSuggestions}
            isSuggesting={suggesting === 'running'}
          />
        }
        onAnalyse={analysis.isWanting && !isAside ? request : undefined}
        status={
          trying === 'failed'
            ? texts.ruleSimulationFailedMakeSureThe
            : suggesting === 'failed'
              ? texts.boardEstimateFailed
              : // An estimate is one of the game as it was played.
                isRecalculated && mode !== 'estimate'
                ? texts.xKomiXRecalculatedLocally(texts[ruleNames[tried.rules]], komiText(tried.komi))
                : analysis.isRunning
                  ? texts.aiIsAnalyzing
                  : undefined
        }
        onSave={review.canKeep ? keep : undefined}
        onPick={() => setAbove('moves')}
        isDrawerOpen={isOpen}
        onDrawer={setOpen}
        subject={isList ? 'list' : isAside ? mode : review.chosenNumber}
        boardCalls={boardCalls}
        drawer={
          <DrawerContent
            review={review}
            names={told}
            isList={isList}
            onList={(isList) => {
              setList(isList)
              setOpen(true)
            }}
            onBoard={() => {
              setOpen(false)
              callBoard()
            }}
            keepsKeyMove={canRejudge}
            onRequest={request}
          />
        }
      />
      <MovePicker open={above === 'moves'} onClose={close} review={review} />
      <RulesDialog
        key={`${rules.rules} ${rules.komi}`}
        open={above === 'rules'}
        onClose={close}
        rules={rules.rules}
        komi={rules.komi}
        onConfirm={(rules, komi) => {
          close()
          void analysis.tryRules(rules, komi)
        }}
      />
      {choice}
    </>
  )
})

/** Nothing where a coach would not stop. */
function gameToLead(
  { id, record, positions, viewer }: ReviewedGame,
  { by, specKey, isUnguided, keyMoves, summary }: ReviewAnalysis,
  analysisId: string | undefined,
): GuidedGame | undefined {
  return !isUnguided && mistakesToStopAt(keyMoves, positions, viewer).length > 0
    ? { id, record, moves: keyMoves, side: viewer, by, specKey, analysisId, summary }
    : undefined
}
