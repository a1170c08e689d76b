import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useNamedTesters } from '#features/account/testers.ts'
import { CoachPicker } from '#features/coach/coach-picker.tsx'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'
import { learnRepositoryProvider, lessonRoute, lessonRouteFor } from '#features/lessons/data/learn-repository.ts'
import { learningProgressProvider } from '#features/lessons/data/progress.ts'
import { useCourse } from '#features/lessons/data/use-course.ts'
import { together, useAnswer } from '#ui/answer.ts'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { usePageReturn, useReconnection } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useSay, useTexts } from '#ui/texts.ts'
import { LearnPageView, type LearnTreeCurriculum } from './learn-page-view.tsx'
import { CourseProgress, courseOfCurriculum, sectionTitle } from './learning-tree.ts'
import type { LearningTreeNode } from './learning-tree-node.tsx'

/** The course, with the lesson that comes next in the middle. */
const LearnTabPage = observer(function LearnTabPage() {
  const texts = useTexts()
  const say = useSay()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const learn = useService(learnRepositoryProvider)
  const records = useService(learningProgressProvider)
  const snackBars = useService(snackBarsProvider)
  const { viewer } = useService(sessionControllerProvider)
  const isTester = useNamedTesters() === true && viewer?.internalTester === true
  const speech = useCoachSpeech('learning')
  const [ask, question] = useConfirm()
  const [half, setHalf] = useState<LearnTreeCurriculum>('enlightenment')
  const [collapsed, setCollapsed] = useState<ReadonlySet<number>>(new Set())
  const [isChoosing, setChoosing] = useState(false)
  const curriculum = isTester ? half : 'all'

  const answer = useCourse()
  // Another window may have gone on.
  const known = useAnswer(['course', 'progress'], async () => {
    await records.reload()
    return true
  })
  const both = together(answer, known)
  // So may another device.
  const renew = () => void both.refresh()
  usePageReturn(renew)
  useReconnection(renew)
  const course = both.data && courseOfCurriculum(both.data[0], curriculum)
  const progress = course && new CourseProgress(course, records.of, curriculum)
  const focus = progress?.focus
  useEffect(() => {
    if (focus?.structure?.role !== 'teaching') return
    // Page and lesson shall be there before somebody opens them.
    void learn.prepareLesson(focus.slug, locale)
    import('#features/lessons/player/lesson-player-page.tsx').catch(() => {})
  }, [learn, focus, locale])

  const nodeOf = (slot: Parameters<CourseProgress['statusOf']>[0]): LearningTreeNode => {
    const lesson = progress!.lessonAt(slot)
    return {
      ...slot,
      status: progress!.statusOf(slot),
      isFocus: lesson !== undefined && lesson === focus,
      practice: progress!.practiceOf(lesson),
    }
  }

  const open = async (node: LearningTreeNode) => {
    const lesson = progress!.lessonAt(node)
    const isLocked = node.status === 'locked'
    if (node.nodeType === 'exam' && !lesson?.structure) {
      if (isLocked) return snackBars.show('completeEarlierLessonsFirst')
      return navigation.push(node.examId ? `/exams?exam=${encodeURIComponent(node.examId)}` : '/exams')
    }
    if (!lesson) return snackBars.show('notAvailableYet')
    const title = lesson.title || lesson.slug
    const isExam = lesson.structure?.role === 'exam'
    if ((isExam && isLocked) || (!isExam && curriculum === 'elementary' && !lesson.unlocked)) {
      return snackBars.show('completeEarlierLessonsFirst')
    }
    if (isLocked) {
      const isSure = await ask({
        title: texts.skipPrerequisiteLessons,
        message: texts.weRecommendFollowingTheCourseOrder(title),
        confirm: texts.startAnyway,
        cancel: texts.followCourseOrder,
      })
      if (!isSure) return
    }
    navigation.push(lessonRouteFor(lesson), { title })
  }

  const toggle = (section: number) => {
    const next = new Set(collapsed)
    if (!next.delete(section)) next.add(section)
    setCollapsed(next)
  }

  return (
    <>
      <LearnPageView
        {...(isTester && { curriculum: half, onCurriculum: setHalf })}
        tree={{
          ...both,
          data: course && {
            sections: course.sections.map((section) => ({
              title: say(sectionTitle(section, course)),
              range: section.range,
              rows: section.rows.map((row) => row.map(nodeOf)),
            })),
            collapsedSections: collapsed,
            onToggle: toggle,
            onOpen: open,
            onPractise: ({ lessonSlug }) => navigation.push(lessonRoute('lesson-practice', lessonSlug)),
            onChooseCoach: () => setChoosing(true),
          },
        }}
      />
      <CoachPicker speech={speech} open={isChoosing} onClose={() => setChoosing(false)} />
      {question}
    </>
  )
})

export default LearnTabPage
