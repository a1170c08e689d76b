import { Map as MapIcon, Trophy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { Alarm, pause } from '#core/alarm.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useSignInQuestion } from '#features/account/sign-in/sign-in-question.tsx'
import { useAnswer } from '#ui/answer.ts'
import { useBox } from '#ui/board/shape/use-box.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { reducedMotion } from '#ui/kit/motion.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { usePageInSight, usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { type LadderOverview, ladderServiceProvider } from './ladder-service.ts'
import { glideTo } from './map/glide.ts'
import { LadderMap } from './map/ladder-map.tsx'
import { groupAt, jumpBetween, type LadderMapLayout, layLadderMap, sectionOf } from './map/layout.ts'
import { SectionPanel } from './map/section-panel.tsx'
import { LadderRanking } from './ranking-sheet.tsx'
import { groupStateOf, ladderNewsProvider, lastClickedGroupsProvider, targetGroupOf } from './standing.ts'
import { ladderTexts } from './texts.ts'

/** The ladder's home: a mountain to climb from the valley to the summit. */
const LadderPage = observer(function LadderPage() {
  const texts = useTexts()
  const service = useService(ladderServiceProvider)
  const lastClicked = useService(lastClickedGroupsProvider)
  const news = useService(ladderNewsProvider)
  const { viewer } = useService(sessionControllerProvider)
  const answer = useAnswer(['ladder'], async () => {
    const overview = await service.fetchOverview()
    const clicked = viewer && (await lastClicked.read(viewer.id, overview).catch(() => undefined))
    return { overview, clicked }
  })
  usePageReturn(() => void answer.refresh())
  const overview = answer.data && news.addTo(answer.data.overview, viewer?.id)
  if (overview && overview.totalGroups > 0) {
    return <Climb overview={overview} lastClicked={answer.data?.clicked} />
  }
  return (
    <PageBackground className="flex h-full flex-col">
      <AppBar title={texts.puzzleClimb} back="/home" />
      <Answered answer={answer} failure={texts.couldntLoadPuzzleClimb}>
        {() => <EmptyState title={texts.noPuzzleClimbProblemsYet} />}
      </Answered>
    </PageBackground>
  )
})

/** How long it is told that a group is still closed. */
const lockedShown = 3600

function Climb({ overview, lastClicked }: { overview: LadderOverview; lastClicked: number | undefined }) {
  const texts = useTexts()
  const own = useOwnTexts(ladderTexts)
  const navigation = useNavigation()
  const session = useService(sessionControllerProvider)
  const haptics = useService(hapticsProvider)
  const clickedGroups = useService(lastClickedGroupsProvider)
  const [askToSignIn, question] = useSignInQuestion()
  const page = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const { width, height } = useBox(page)
  const { totalGroups } = overview
  const layout = useMemo(() => layLadderMap(totalGroups, { width, height }), [totalGroups, width, height])
  const [isLockedTold, setLockedTold] = useState(false)
  const [isAway, setAway] = useState(false)
  const [panel, setPanel] = useState<'sections' | 'ranking'>()
  const [alarm] = useState(() => new Alarm())
  useEffect(() => () => alarm.clear(), [alarm])

  const target = targetGroupOf(overview, lastClicked)
  const placeOf = (groupNo: number) => layout.nodes[groupNo - 1]!.y - 0.58 * height

  /** One walks to a place next door, and is carried to one farther away. */
  const goTo = async (groupNo: number) => {
    const map = scroller.current!
    const [from, to] = [groupAt(layout, map.scrollTop + 0.55 * height), groupNo].map((group) =>
      sectionOf(group, totalGroups),
    )
    const how = jumpBetween(from!, to!, reducedMotion().matches)
    if (how === 'scroll') {
      glideTo(map, placeOf(groupNo))
      return
    }
    if (how === 'fade') {
      setAway(true)
      await pause(160)
    }
    map.scrollTop = placeOf(groupNo)
    setAway(false)
  }

  const isInSight = usePageInSight()
  const shown = useRef<{ layout: LadderMapLayout; height: number }>(undefined)
  // Before the map is laid anew.
  const top = scroller.current?.scrollTop ?? 0
  // Whoever comes back from a group sees the way to the next one; whoever looks elsewhere does so in another window, too.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the map moves by itself only for these.
  useLayoutEffect(() => {
    if (!scroller.current || !isInSight || !height) return
    const before = shown.current
    shown.current = { layout, height }
    if (before?.layout === layout) {
      void goTo(target)
      return
    }
    const below = before ? before.layout.nodes[target - 1]!.y - top : 0
    const isElsewhere = before && (below < 0 || below > Math.max(height, before.height))
    scroller.current.scrollTop = placeOf(isElsewhere ? groupAt(before.layout, top + 0.58 * before.height) : target)
  }, [layout, target, isInSight])

  const remember = (groupNo: number) => {
    if (session.viewer) void clickedGroups.write(session.viewer.id, overview, groupNo).catch(() => {})
  }

  const open = async (groupNo: number) => {
    if (groupStateOf(groupNo, overview) === 'locked') {
      remember(groupNo)
      setLockedTold(true)
      alarm.set(lockedShown, () => setLockedTold(false))
      return
    }
    haptics.play('selection')
    const address = `/ladder/group/${groupNo}`
    if (session.viewer) {
      remember(groupNo)
      navigation.push(address)
      return
    }
    const question = {
      title: own.signInToClimb,
      message: own.yourProgressIsKept,
      confirmKey: 'ladder.login_required.login',
      cancelKey: 'ladder.login_required.cancel',
      'data-key': 'ladder.login_required',
    }
    await askToSignIn(question, address)
  }
  const latestOpen = useRef(open)
  latestOpen.current = open
  const tap = useCallback((groupNo: number) => void latestOpen.current(groupNo), [])

  const jumpTo = (groupNo: number) => {
    setPanel(undefined)
    remember(groupNo)
    void goTo(groupNo)
  }

  return (
    <div ref={page} className="relative h-full overflow-clip" data-key="ladder.map">
      {height > 0 && <LadderMap overview={overview} layout={layout} scroller={scroller} isAway={isAway} onTap={tap} />}
      <div className="ladder-sky">
        <AppBar title={texts.puzzleClimb} back="/home" />
      </div>
      {isLockedTold && (
        <p
          role="status"
          data-key="ladder.locked"
          className="absolute inset-x-6 top-[calc(env(safe-area-inset-top)+72px)] z-2 mx-auto max-w-100 rounded-lg bg-surface px-4 py-3 text-center text-sm font-semibold text-ink shadow-lg"
        >
          {texts.clearThePreviousGroupToUnlock}
        </p>
      )}
      <div className="absolute right-5 bottom-[calc(env(safe-area-inset-bottom)+28px)] z-1 flex flex-col gap-1">
        <RoundButton label={texts.openMapNavigation} name="ladder.sections" onClick={() => setPanel('sections')}>
          <MapIcon aria-hidden />
        </RoundButton>
        <RoundButton label={texts.puzzleClimbRanking} name="ladder.ranking" onClick={() => setPanel('ranking')}>
          <Trophy aria-hidden />
        </RoundButton>
      </div>
      <SectionPanel
        open={panel === 'sections'}
        overview={overview}
        onClose={() => setPanel(undefined)}
        onPick={jumpTo}
      />
      <LadderRanking
        open={panel === 'ranking'}
        releaseVersion={overview.releaseVersion}
        onClose={() => setPanel(undefined)}
      />
      {question}
    </div>
  )
}

function RoundButton({
  label,
  name,
  onClick,
  children,
}: {
  label: string
  name: string
  onClick: () => void
  children: ReactNode
}) {
  return (
    <button type="button" className="ladder-round" aria-label={label} title={label} data-key={name} onClick={onClick}>
      {children}
    </button>
  )
}

export default LadderPage
