import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef } from 'react'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { SignOutButton } from '#features/account/sign-out.tsx'
import { useOwnCoach } from '#features/coach/words/own-coach.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { CoachSays } from '#ui/kit/coach/coach-says.tsx'
import { SmallBoard, stonesOf } from '#ui/kit/game/small-board.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { comeIntoSight } from '#ui/kit/motion.ts'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Page } from '#ui/kit/page.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useTexts } from '#ui/texts.ts'
import { rankLabel, recommendedBoardSize, recommendedBoardText } from './rank.ts'
import { type RankChoice, RankOnboarding } from './rank-onboarding.ts'
import { RankPicker } from './rank-picker.tsx'
import { RankRoad } from './rank-road.tsx'
import { rankSetupServiceProvider } from './rank-setup.ts'

const RankOnboardingPage = observer(function RankOnboardingPage() {
  const texts = useTexts()
  const onboarding = useController(
    (get) =>
      new RankOnboarding(get(sessionControllerProvider), get(rankSetupServiceProvider), get(preferencesProvider)),
  )
  const [ask, question] = useConfirm()
  const coach = useOwnCoach()
  const { choice, rank } = onboarding
  const { isRunning: submitting, error } = onboarding.submitting
  const wayOn = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // What is said of a rank comes in above it.
    if (rank) comeIntoSight(wayOn.current, { block: 'nearest' })
  }, [rank])

  const confirmInitialRank = async () => {
    if (!rank) return
    const isSure = await ask({
      title: texts.confirmInitialRank,
      message: (
        <>
          <p>{texts.youSelectedXYouWillStart(rankLabel(texts, rank))}</p>
          <p className="mt-3">{recommendedBoardText(texts, rank)}</p>
        </>
      ),
      confirm: texts.confirmAndStart,
      confirmKey: 'onboarding.rank.confirm',
      dismissible: false,
    })
    if (isSure) await onboarding.submit()
  }

  const options: readonly (Pick<ChoiceCardProps, 'title' | 'subtitle' | 'picture'> & { value: RankChoice })[] = [
    {
      value: 'known',
      title: texts.ivePlayedBefore,
      subtitle: texts.useYourKnownRankOrEstimate,
      picture: <SmallBoard lines={7} stones={stonesOf('dd de cd ce ed ee fe fd cc')} className="w-16" />,
    },
    {
      value: 'beginner',
      title: texts.iHaventFinishedAGameYet,
      subtitle: texts.startAt30KyuIfYoure,
      picture: <SmallBoard lines={5} stones={stonesOf('cc')} className="w-16" />,
    },
  ]
  return (
    <Page title={texts.setYourRank} back={false} className="gap-5">
      <CoachSays {...coach('chooseAStartingRankBasedOn')} size={72} />
      <div role="radiogroup" aria-label={texts.setYourRank} className="flex flex-col gap-3">
        {options.map(({ value, ...option }) => (
          <ChoiceCard
            key={value}
            {...option}
            data-key={`onboarding.rank.${value}`}
            chosen={value === choice}
            disabled={submitting}
            onChoose={() => onboarding.choose(value)}
          />
        ))}
      </div>
      {choice === 'known' && (
        <div className="flex flex-col gap-4">
          <p className="text-muted">{texts.try3025KyuIfYou}</p>
          <RankPicker
            data-key="onboarding.rank.selector"
            value={onboarding.pickedRank}
            onValueChange={onboarding.pick}
            disabled={submitting}
          />
        </div>
      )}
      {rank && <StartingPoint rank={rank} />}
      {error !== undefined && <FormError>{texts.couldNotSaveYourRankCheck}</FormError>}
      <div ref={wayOn} className="mt-auto flex flex-col gap-1 pt-2">
        <Button
          wide
          size="large"
          data-key="onboarding.rank.continue"
          busy={submitting}
          disabled={!rank}
          onClick={confirmInitialRank}
        >
          {texts.continue}
        </Button>
        <SignOutButton disabled={submitting} />
      </div>
      {question}
    </Page>
  )
})

export default RankOnboardingPage

interface ChoiceCardProps {
  readonly title: string
  readonly subtitle: string
  readonly picture: ReactNode
  readonly chosen: boolean
  readonly disabled: boolean
  readonly onChoose: () => void
  readonly 'data-key'?: string
}

function ChoiceCard({ title, subtitle, picture, chosen, disabled, onChoose, ...rest }: ChoiceCardProps) {
  return (
    <label
      className={classNames(
        'raised sinks @container mb-1 flex items-center gap-4 rounded-lg p-4 has-focus-visible:outline-2 has-focus-visible:outline-offset-2 has-focus-visible:outline-primary',
        chosen && '[--edge:var(--primary)] [--fill:var(--primary-soft)] [--ledge:var(--primary)]',
      )}
      {...rest}
    >
      {/* In very large text the words need its room. */}
      <span className="flex-none @max-[15rem]:hidden">{picture}</span>
      <span className="min-w-0 flex-1">
        <span className="block text-lg font-semibold text-balance">
          <Phrase>{title}</Phrase>
        </span>
        <span className="block text-sm text-muted">{subtitle}</span>
      </span>
      <input
        type="radio"
        name="starting-rank"
        className="radio"
        checked={chosen}
        disabled={disabled}
        onChange={onChoose}
      />
    </label>
  )
}

/** Where the player will start, and on which board. */
function StartingPoint({ rank }: { rank: string }) {
  const texts = useTexts()
  return (
    <AppCard className="flex flex-col gap-5 p-4">
      <div aria-live="polite" className="flex flex-wrap items-center gap-4">
        <SmallBoard lines={recommendedBoardSize(rank)} className="w-24" />
        <div className="min-w-min flex-1">
          <p className="font-display text-3xl font-semibold">{rankLabel(texts, rank)}</p>
          <p className="text-muted">{recommendedBoardText(texts, rank)}</p>
        </div>
      </div>
      <RankRoad rank={rank} />
    </AppCard>
  )
}
