import { gql, type Operation } from '#core/net/document.ts'

const practiceFields = 'practice { lessonSlug groupSize groupCount }'

export const courseQuery = gql`
  query course($slug: String!, $appLocale: AppLocale!) {
    course(slug: $slug, appLocale: $appLocale) {
      slug title summary contentRevision checksumSha256 resolvedContentLocale
      lessons(includeRoles: [TEACHING, ACTIVITY, PRACTICE, EXAM]) {
        slug title sequence state contentRevision checksumSha256
        structure {
          stageKey role parentSlug prerequisiteSlugs ${practiceFields} practiceGuidance
          activity { kind tier completeOn } exam { examKey itemCount passScore }
        }
      }
    }
  }`

export const publishedKnowledgeMaps = gql`
  query publishedKnowledgeMaps($appLocale: AppLocale!) {
    publishedKnowledgeMaps(appLocale: $appLocale) {
      slug title releaseId releaseNo packageDigestSha256 resolvedContentLocale
    }
  }`

export const knowledgeMapQuery = gql`
  query knowledgeMap($slug: String!, $appLocale: AppLocale!) {
    knowledgeMap(slug: $slug, appLocale: $appLocale) {
      slug releaseId contentRevision checksumSha256 resolvedContentLocale mapSchemaVersion themeKey
      nodes {
        key lessonSlug title scope state sequence x y teachingLessonSlugs
        freePractice { lessonSlug groupSize groupCount }
      }
      edges { fromKey toKey type }
    }
  }`

export const completeLesson = gql`
  mutation completeLesson($input: CompleteLessonInput!) {
    completeLesson(input: $input) { state nextLessonSlug }
  }`.changes('course')

export const completeKnowledgeMapLesson = gql`
  mutation completeKnowledgeMapLesson($input: CompleteKnowledgeMapLessonInput!) {
    completeKnowledgeMapLesson(input: $input) { releaseId state }
  }`.changes('knowledge-maps')

/** A step and its question, as lessons and exams ask for them. */
const questionFields = `__typename kind prompt promptSpeechKey
  ... on LessonPointQuestion {
    correctPoints { x y } correctMoves playerColor answerSgf
    answerGraph {
      model rootNodeId autoReplyPolicy
      nodes {
        id actor terminal { outcome reason }
        edges { id evaluation preferred toNodeId move { kind color point { row col } } }
      }
    }
  }
  ... on LessonChoiceQuestion { choices { id: key text correct point { x y } } correctChoiceKey }`

const mediaUse = 'assetId: assetKey role variantKey coachId: coachKey'

const variationFields = `id: key kind title body bodySpeechKey
  correctText correctSpeechKey wrongText wrongSpeechKey hintText hintSpeechKey
  board { ...BoardFields }
  variationPurpose outlineRole difficulty poolTags materialRefs { lessonSlug segmentId: segmentKey }`

/** Everything of a step but its battle, which not every server has. */
const segmentFields = `${variationFields}
  frozenFeatureSpeech { text sentences phase audioMode releaseId }
  explanation explanationSpeechKey
  question { ${questionFields} answerRevealSequence { ...SequenceFields } }
  media { ${mediaUse} beatId: beatKey boardEventId: boardEventKey partIndex partCount textHash }
  boardSequence { ...SequenceFields }
  variations { ${variationFields} question { ${questionFields} } media { ${mediaUse} partIndex partCount textHash } }`

export const lessonMediaFields = `media {
  id: key type variants { key url locale coachKey voice gender mimeType partIndex partCount }
}`

const sharedFragments = `
  fragment BoardFields on LessonBoard {
    size allowUserMoves stones { point { x y } color } marks { point { x y } kind label }
  }
  fragment SequenceFields on LessonBoardSequence {
    playbackVersion intervalMs baseBoard { ...BoardFields }
    frames { board { ...BoardFields } body bodySpeechKey beatId: beatKey boardEventId: boardEventKey moveNumber timeUs }
    beats {
      beatId: key frameIndex narration narrationSpeechKey boardEventId: boardEventKey moveNumber timeUs
      boardPresentation {
        stoneEnter stoneExit
        effects {
          id: key kind source points { x y } region { top left bottom right }
          delayMs durationMs repeat tone intensity
        }
      }
    }
  }`

/** What "...SegmentFields" stands for, to be put behind an operation that asks for steps of a lesson. */
export const segmentFragments = `
  fragment SegmentFields on LessonSegment { ${segmentFields} }${sharedFragments}`

const battleFragments = `
  fragment SegmentFields on LessonSegment { ${segmentFields} stageJson encounterJson }${sharedFragments}`

const lessonFields = `slug title summary revisionNo: revision checksumSha256 resolvedContentLocale
  board { ...BoardFields }
  sections { id: key title segments { ...SegmentFields } }
  ${lessonMediaFields}
  coachConfig { enabledCoachIds: enabledCoachKeys defaultCoachId: defaultCoachKey }
  coachCues {
    id: key event expression priority
    condition { segmentKey beatKey minAttempt maxAttempt hintLevel idleAfterMs firstVisitOnly }
  }`

/** An operation, and how to ask an older server for the same. */
interface LessonOperation {
  readonly current: Operation
  readonly older: Operation
}

export const lessonQuery: LessonOperation = {
  current: gql`
    query lesson($slug: String!, $appLocale: AppLocale!) {
      lesson(slug: $slug, appLocale: $appLocale) { ${lessonFields} }
    }${battleFragments}`,
  older: gql`
    query lesson($slug: String!, $appLocale: AppLocale!) {
      lesson(slug: $slug, appLocale: $appLocale) { ${lessonFields} }
    }${segmentFragments}`,
}

export const knowledgeMapLessonQuery: LessonOperation = {
  current: gql`
    query knowledgeMapLesson($input: KnowledgeMapLessonInput!, $appLocale: AppLocale!) {
      knowledgeMapLesson(input: $input, appLocale: $appLocale) { ${lessonFields} }
    }${battleFragments}`,
  older: gql`
    query knowledgeMapLesson($input: KnowledgeMapLessonInput!, $appLocale: AppLocale!) {
      knowledgeMapLesson(input: $input, appLocale: $appLocale) { ${lessonFields} }
    }${segmentFragments}`,
}
