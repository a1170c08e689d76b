import { ChevronLeft, ChevronRight, Lightbulb, RotateCw, Sparkles } from 'lucide-react'
import { runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { Container } from '#core/container.ts'
import { Events } from '#core/events.ts'
import { type AppUiLocale, parseAppUiLocale } from '#core/l10n/locale.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { soundEffects, soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { newVoicePlayerProvider, type VoicePlayer } from '#core/platform/sounds.ts'
import { positionFeatures } from '#core/position-features/technique-features.ts'
import { builtInLines } from '#features/coach/catalogue/built-in-lines.ts'
import { type CatalogueEntry, type CoachLine, coachCatalogueProvider } from '#features/coach/catalogue/catalogue.ts'
import { builtInCoaches } from '#features/coach/catalogue/coach.ts'
import { type CoachPreferenceService, coachPreferenceServiceProvider } from '#features/coach/catalogue/coach-service.ts'
import { CoachChoiceTile, CoachIntroTile } from '#features/coach/coach-tiles.tsx'
import { resolvedFeatureSpeechMap, resolveFeatureSpeech } from '#features/coach/feature-speech/resolution.ts'
import { newSelectionMemory, recordSelection } from '#features/coach/feature-speech/selection.ts'
import { parseFeatureSpeechPackage } from '#features/coach/feature-speech/speech-package.ts'
import { testContext, testPosition } from '#features/coach/feature-speech/test-request.ts'
import { PulsingGlowIcon } from '#features/coach/pulsing-glow-icon.tsx'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import type { CoachPathMoment } from '#features/coach/speech/path-lines.ts'
import type { Happening, ReviewStep } from '#features/coach/speech/remark.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import { TestLifecycle } from '#features/coach/speech/test-coach.ts'
import {
  type CoachEvent,
  type CoachExpression,
  type CoachScene,
  coachEvents,
  coachExpressions,
  coachScenes,
  defaultExpressionForEvent,
} from '#features/coach/speech/vocabulary.ts'
import { CoachAvatarHeight, CoachSpeechPanel } from '#features/coach/speech-panel.tsx'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'
import { LessonCoachBubble } from '#features/lessons/player/coach-bubble.tsx'
import { languagePreferenceProvider } from '#features/settings/language-preference.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { useCoachOutfit } from '#ui/kit/coach/outfits.ts'
import { type FigureRoom, figureSize, paintCoachFigure } from '#ui/kit/coach/paint-figure.ts'
import { paintCoachRoom } from '#ui/kit/coach/paint-room.ts'
import { ChoiceChips, SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ActionTile, CircleIconButton, StepChip } from '#ui/kit/game/battle-buttons.tsx'
import { Page, SectionTitle } from '#ui/kit/page.tsx'
import { RemoteImage } from '#ui/kit/picture/remote-image.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { Stage } from './stage.tsx'

interface CoachFile {
  readonly slug: string
  readonly lines: readonly {
    readonly scenes: readonly string[]
    readonly events: readonly string[]
    readonly targetType: string
    readonly targetKey: string
    readonly expression: string
    readonly texts: readonly string[]
  }[]
}

const files = Object.values(
  import.meta.glob<CoachFile>('../../content/coaches/*.json', { eager: true, import: 'default' }),
)

/** The browser reads lines aloud, where recordings would be played. */
const recording = (text: string) => `say:${text}`

class ReadingPlayer implements VoicePlayer {
  readonly positions = new Events<number>()
  readonly completions = new Events<void>()
  readonly duration = undefined

  get isPlaying() {
    return speechSynthesis.speaking && !speechSynthesis.paused
  }

  play(source: string | Blob): Promise<void> {
    speechSynthesis.cancel()
    const text = String(source).replace(/^say:/, '')
    const speech = new SpeechSynthesisUtterance(text)
    speech.lang = /[一-鿿]/.test(text) ? 'zh-CN' : 'en'
    return new Promise((resolve, reject) => {
      speech.onstart = () => {
        resolve()
        this.positions.emit(1)
      }
      speech.onboundary = () => this.positions.emit(1)
      speech.onend = () => this.completions.emit()
      speech.onerror = ({ error }) => reject(new Error(error))
      speechSynthesis.speak(speech)
    })
  }

  pause() {
    speechSynthesis.pause()
  }

  async resume() {
    speechSynthesis.resume()
  }

  stop() {
    speechSynthesis.cancel()
  }

  setVolume() {}
  dispose() {}
}

const lifecycle = new TestLifecycle()

const camelCase = (name: string) => name.toLowerCase().replace(/_(.)/g, (_, letter: string) => letter.toUpperCase())

/** Everything that a coach could say in a scene, with a recording for each line. */
function entriesOf(scene: CoachScene): readonly CatalogueEntry[] {
  return builtInCoaches.map((profile) => {
    const file = files.find(({ slug }) => slug === profile.id)
    const served = (file?.lines ?? [])
      .filter(({ scenes }) => scenes.includes(coachScenes[scene]))
      .flatMap(({ events, texts, targetType, targetKey, expression }) =>
        events.flatMap((name) =>
          texts.map((text): CoachLine => {
            const face = expression.toLowerCase() as CoachExpression
            const audioSource = recording(text)
            return { event: camelCase(name), targetType, targetKey, text, expression: face, weight: 1, audioSource }
          }),
        ),
      )
    const own = (Object.keys(coachEvents) as CoachEvent[]).flatMap((event) =>
      builtInLines(profile.id, profile.language, event).map((text): CoachLine => {
        const { wireName } = coachEvents[event]
        const expression = defaultExpressionForEvent(wireName)
        const audioSource = recording(text)
        return { event: wireName, targetType: 'GLOBAL', targetKey: '', text, expression, weight: 1, audioSource }
      }),
    )
    const isGame = scene === 'aiGame' || scene === 'gameReview'
    return { profile, lines: isGame ? served : [...served, ...own] }
  })
}

const locales: readonly AppUiLocale[] = ['zhCn', 'en']

function makeContainer() {
  const container = new Container()
    .set(lifecycleProvider, lifecycle)
    .set(newVoicePlayerProvider, () => new ReadingPlayer())
  const coaches: Partial<CoachPreferenceService> = {
    fetchCoachCatalogue: async () => {},
    fetchCoachPreference: async () => undefined,
    saveCoachPreference: async () => {},
  }
  container.set(coachPreferenceServiceProvider, coaches as CoachPreferenceService)
  const catalogue = container.get(coachCatalogueProvider)
  for (const scene of Object.keys(coachScenes) as CoachScene[]) {
    for (const locale of locales) catalogue.ingestCoachCatalogue(entriesOf(scene), locale, scene)
  }
  const locale = parseAppUiLocale(new URLSearchParams(location.search).get('lang') ?? 'en')
  runInAction(() => {
    container.get(languagePreferenceProvider).language = locale === 'zhCn' ? 'zh' : 'en'
  })
  return container
}

const learning = (event: CoachEvent): Happening => ({ about: 'learning', event })

const onPath = (event: CoachEvent, moment: CoachPathMoment): Happening => ({ about: 'path', event, moment })

const problem = (event: CoachEvent, usedHelp = false): Happening => ({
  about: 'problem',
  event,
  problem: 'ladder-7',
  task: 'live',
  usedHelp,
})

const inGame = (event: CoachEvent, moment: string): Happening => ({ about: 'game', event, moment })

const onBoard = (event: CoachEvent, key: string): Happening => ({ about: 'board', event, key })

const step = (name: ReviewStep): Happening => ({
  about: 'review',
  event: 'segmentStarted',
  step: name,
  facts: { stopIndex: 1, stopCount: 3 },
})

let move = 10

const keyPoint = (event: CoachEvent, code: string, exposure: 'OBSERVE' | 'REVEAL'): Happening => ({
  about: 'review',
  event,
  facts: { stopIndex: 1, stopCount: 3, moveNumber: ++move },
  keyPoints: [{ code, exposure, stoneCount: 7, libertyCount: 2, stones: [] }],
})

/** What can happen in each scene. */
const happenings: Readonly<Record<CoachScene, Readonly<Record<string, () => Happening>>>> = {
  home: {
    'Daily goal': () => learning('dailyGoal'),
    'Streak reminder': () => learning('streakReminder'),
    Greeting: () => learning('greeting'),
  },
  learning: {
    'Lesson starts': () => learning('lessonStarted'),
    'Segment starts': () => learning('segmentStarted'),
    Right: () => learning('answerCorrect'),
    Wrong: () => learning('wrongMove'),
    Hint: () => learning('hintRequested'),
    'Nothing happens': () => learning('interactionIdle'),
    'Lesson ends': () => learning('lessonCompleted'),
  },
  puzzlePath: {
    'Meets the coach': () => onPath('greeting', 'intro'),
    Starts: () => onPath('greeting', 'start'),
    'Comes back': () => onPath('greeting', 'resume'),
    'All done': () => onPath('greeting', 'allDone'),
    'Leaves a lesson': () => onPath('retry', 'back'),
    'Does one again': () => onPath('dailyGoal', 'practice'),
    'Taps a locked one': () => onPath('hintRequested', 'locked'),
    'Is far away': () => onPath('interactionIdle', 'locate'),
    'Step cleared': () => learning('stepCleared'),
    'New chapter': () => learning('tierUp'),
  },
  puzzlePlay: {
    Starts: () => problem('puzzleStarted'),
    Wrong: () => problem('wrongMove'),
    'Cannot be played': () => problem('illegalMove'),
    Hint: () => problem('hintRequested'),
    'Solved at once': () => problem('solvedPerfect'),
    'Solved after mistakes': () => problem('solvedWithMistakes'),
    'Solved with help': () => problem('solvedPerfect', true),
    'Solution shown': () => problem('solutionRevealed'),
  },
  gameReview: {
    Ready: () => step('ready'),
    Observe: () => step('observe'),
    Challenge: () => step('challenge'),
    Right: () => step('correct'),
    Missed: () => step('miss'),
    Takeaway: () => step('takeaway'),
    Summary: () => step('summary'),
    'A weak group': () => keyPoint('keyMoveSelected', 'OWN_GROUP_DIES', 'OBSERVE'),
    'The weak group again': () => keyPoint('keyMoveSelected', 'SHORT_LIBERTY_GROUP', 'OBSERVE'),
    'Why it was right': () => keyPoint('answerCorrect', 'BEST_DOUBLE_ATARI', 'REVEAL'),
  },
  aiGame: {
    'Starts as Black': () => inGame('gameStarted', 'start_black'),
    'Corner open': () => onBoard('gameStarted', 'opening_corner'),
    'In atari': () => onBoard('userMove', 'atari_self'),
    Captures: () => onBoard('userMove', 'capture'),
    'Is cut': () => onBoard('aiMove', 'cut'),
    'A saying': () => ({ about: 'saying', event: 'aiMove', topics: ['liberties', 'safety'] }),
    'Takes back': () => inGame('retry', 'undo_done'),
    Wins: () => inGame('gameCompleted', 'finish_user_win'),
  },
}

let count = 0

/** "/dev.html?coaches&scene=aiGame&lang=zh-CN"; "&part=figures", "&part=sounds" and "&part=proof" show the rest. */
export default function CoachesPage() {
  const [container] = useState(makeContainer)
  const part = new URLSearchParams(location.search).get('part')
  return (
    <Stage container={container}>
      {part === 'figures' ? <Figures /> : part === 'sounds' ? <Sounds /> : part === 'proof' ? <Proof /> : <Scenes />}
    </Stage>
  )
}

function Scenes() {
  const asked = new URLSearchParams(location.search).get('scene') as CoachScene | null
  const [scene, setScene] = useState<CoachScene>(asked ?? 'puzzlePlay')
  const choices = (Object.keys(coachScenes) as CoachScene[]).map((value) => ({ value, label: value }))
  return (
    <Page title={useTexts().chooseCoach}>
      <ChoiceChips label="Scene" choices={choices} value={scene} onValueChange={setScene} />
      <Scene key={scene} scene={scene} />
    </Page>
  )
}

const Scene = observer(function Scene({ scene }: { scene: CoachScene }) {
  const speech = useCoachSpeech(scene)
  const coach = useController((get) => new CoachSpeechCoordinator(get(coachSpeechControllerFor(scene))))
  const language = useService(languagePreferenceProvider)
  const texts = useTexts()
  const [answer, setAnswer] = useState('')
  const [isAway, setAway] = useState(false)
  const [isFull, setFull] = useState(false)
  const fire = (name: string) => {
    const spoken = coach.submitSpeechRequest({
      ...happenings[scene][name]!(),
      id: `development ${++count}`,
      evidenceSource: 'localEvaluation',
    })
    setAnswer(`${name}: ${spoken ? 'spoken' : 'silent'}`)
  }
  const panel = (
    <CoachSpeechPanel speech={speech} introduction={scene === 'puzzlePlay' ? 'Black to live.' : undefined} />
  )
  return (
    <>
      <div className="min-h-28 content-end">
        {isFull ? <CoachAvatarHeight value={320}>{panel}</CoachAvatarHeight> : panel}
      </div>
      <p className="text-sm text-muted" data-key="dev.state">
        {speech.state} · {texts.coachAudioState(speech.textOnlyMode ? 'muted' : speech.audioStatus)} · {answer}
      </p>
      <div className="flex flex-wrap gap-2">
        {Object.keys(happenings[scene]).map((name) => (
          <Button key={name} kind="soft" size="small" onClick={() => fire(name)}>
            {name}
          </Button>
        ))}
      </div>
      <SegmentedControl
        label="Language"
        choices={[
          { value: 'zh', label: '中文' },
          { value: 'en', label: 'English' },
        ]}
        value={language.language}
        onValueChange={(value) => void language.setPreferredLanguage(value)}
      />
      <SwitchRow title="Voice on" checked={speech.voiceEnabled} onCheckedChange={speech.setVoiceEnabled} />
      <SwitchRow title="Muted" checked={speech.textOnlyMode} onCheckedChange={speech.setMuted} />
      <SwitchRow
        title="App in the background"
        checked={isAway}
        onCheckedChange={(away) => {
          setAway(away)
          lifecycle.become(away ? 'paused' : 'resumed')
        }}
      />
      <SwitchRow title="Whole figure" checked={isFull} onCheckedChange={setFull} />
    </>
  )
})

/** What is said of one position, written down with all that it rests on. */
function Proof() {
  const [written, setWritten] = useState<object>()
  const [memory] = useState(newSelectionMemory)
  const speak = async () => {
    const text = await (await fetch('/assets/coach/feature_speech.json')).text()
    const context = testContext()
    const known = { position: testPosition, context, facts: positionFeatures(testPosition).facts }
    const { resolved } = resolveFeatureSpeech(parseFeatureSpeechPackage(text), known, context, memory)
    if (!resolved) return
    recordSelection(memory, resolved.ruleKey, resolved.variant.speechKey, 0)
    setWritten(resolvedFeatureSpeechMap(resolved))
  }
  return (
    <Page title="Proof">
      <Button onClick={speak}>Speak</Button>
      <pre className="text-xs whitespace-pre-wrap">{JSON.stringify(written, null, 2)}</pre>
    </Page>
  )
}

function Sounds() {
  const sounds = useService(soundEffectsProvider)
  return (
    <Page title="Sounds">
      <div className="grid grid-cols-2 gap-2">
        {soundEffects.map((effect) => (
          <Button key={effect} kind="soft" onClick={() => void sounds.play(effect)}>
            {effect}
          </Button>
        ))}
      </div>
    </Page>
  )
}

/** The room in the figure's own frame. */
function FramedRoom({ coach }: { coach: string }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const outfit = useCoachOutfit(coach, true)
  useEffect(() => {
    const context = canvas.current?.getContext('2d')
    if (!outfit || !context) return
    const tilt = { x: 0, y: 0 }
    const paint: FigureRoom['paint'] = (context, place) =>
      paintCoachRoom(context, place, { ...figureSize, tilt, zoom: 0 })
    const room = { paint, tilt, breath: 0 }
    paintCoachFigure(context, outfit, {
      ...figureSize,
      framing: 'fullBody',
      expression: 1,
      blink: 0,
      holdsWave: true,
      room,
    })
  }, [outfit])
  return <canvas ref={canvas} {...figureSize} className="w-40 rounded-lg" />
}

function Tiles() {
  const [chosen, setChosen] = useState('mia')
  return (
    <div className="grid max-w-sm gap-2 rounded-lg bg-[#1b1d22] p-3">
      {builtInCoaches.map((coach) => (
        <CoachChoiceTile
          key={coach.id}
          coach={coach}
          selected={coach.id === chosen}
          onTap={() => setChosen(coach.id)}
        />
      ))}
      {builtInCoaches.slice(2).map(({ id, nameEn, accentColor, taglineEn }) => (
        <CoachIntroTile
          key={id}
          title={nameEn}
          subtitle={taglineEn}
          accentColor={accentColor}
          onTap={() => setChosen(id)}
        />
      ))}
    </div>
  )
}

const served = (name: string) => `${location.origin}/assets/coach/${name}.png`

/** Coaches whose pictures the backend has; where one doesn't come, the app's own stands in, or nobody's. */
const servedCoaches = [
  { id: 'new', portraitAsset: '', avatarUrl: served('coach_atlas') },
  { id: 'new', portraitAsset: 'assets/coach/coach_mia.png', avatarUrl: served('lost') },
  { id: 'new', portraitAsset: '', avatarUrl: served('lost') },
]

function Figures() {
  const [expression, setExpression] = useState<CoachExpression>('greeting')
  const [talking, setTalking] = useState(false)
  const [said, setSaid] = useState(0)
  return (
    <Page title="Figures" width="wide">
      <ChoiceChips
        label="Expression"
        choices={coachExpressions.map((value) => ({ value, label: value }))}
        value={expression}
        onValueChange={(value) => {
          setExpression(value)
          setSaid(said + 1)
        }}
      />
      <SwitchRow title="Talking" checked={talking} onCheckedChange={setTalking} />
      <SectionTitle>Portraits</SectionTitle>
      <div className="flex flex-wrap gap-4">
        {builtInCoaches.map((coach) => (
          <CoachFigure
            key={coach.id}
            coach={coach}
            expression={expression}
            talking={talking}
            count={said}
            size={96}
            className="rounded-full"
          />
        ))}
      </div>
      <SectionTitle>Portraits of the backend; the last one is not kept on the device</SectionTitle>
      <div className="flex flex-wrap gap-4">
        {servedCoaches.map((coach) => (
          <CoachFigure
            key={`${coach.portraitAsset}${coach.avatarUrl}`}
            coach={coach}
            size={96}
            className="rounded-full"
          />
        ))}
        <span className="size-24 overflow-hidden rounded-full">
          <RemoteImage src={served('coach_ethan')} useAppCache={false} />
        </span>
      </div>
      <SectionTitle>Figures</SectionTitle>
      <div className="flex flex-wrap">
        {builtInCoaches.map((coach) => (
          <CoachFigure
            key={coach.id}
            coach={coach}
            expression={expression}
            talking={talking}
            count={said}
            size={420}
            full
          />
        ))}
      </div>
      <SectionTitle>In a room, with a raised arm</SectionTitle>
      <div className="flex flex-wrap gap-2">
        {builtInCoaches.map((coach) => (
          <FramedRoom key={coach.id} coach={coach.id} />
        ))}
      </div>
      <SectionTitle>Tiles</SectionTitle>
      <Tiles />
      <SectionTitle>Lessons</SectionTitle>
      <div className="grid max-w-sm gap-3">
        {(['bubble', 'column'] as const).map((layout) => (
          <div key={layout} className="coach-bubbles">
            <LessonCoachBubble
              layout={layout}
              text="Two eyes make a group safe."
              more={['One eye is not enough.', 'Count them first!']}
              rows={<span className="text-sm text-muted">Step 2 of 5</span>}
            />
          </div>
        ))}
      </div>
      <SectionTitle>Battle</SectionTitle>
      <div className="flex flex-wrap items-center gap-3">
        <PulsingGlowIcon icon={Sparkles} />
        {(['primary', 'amber', 'green', 'blue', 'red'] as const).map((tone) => (
          <ActionTile key={tone} icon={<Lightbulb />} label={tone} tone={tone} onTap={() => {}} />
        ))}
        <ActionTile icon={<Lightbulb />} label="Compact" tone="amber" compact onTap={() => {}} />
        <ActionTile icon={<Lightbulb />} label="Not now" tone="blue" />
        <StepChip icon={<ChevronLeft />} tooltip="Back" onTap={() => {}} />
        <StepChip icon={<ChevronRight />} tooltip="Forward" onTap={() => {}} />
        <CircleIconButton icon={<RotateCw />} tooltip="Turn" onTap={() => {}} />
      </div>
    </Page>
  )
}
