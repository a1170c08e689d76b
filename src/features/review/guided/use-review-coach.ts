import { useEffect } from 'react'
import { useController } from '#ui/controller.ts'
import { useHoldBack } from '#ui/navigation.ts'
import { newReviewCoach, type ReviewCoach } from './review-coach.ts'

interface Moment {
  /** There is something to lead through, and the player is busy with nothing else. */
  readonly mayBegin?: boolean
  /** Nothing more urgent has to be asked of the server. */
  readonly mayPrepare?: boolean
}

/** For views that observe: the coach of a review, and whether they lead now. Going back then closes them first. */
export function useReviewCoach(
  game: Parameters<typeof newReviewCoach>[1],
  { mayBegin = false, mayPrepare = true }: Moment = {},
): readonly [coach: ReviewCoach, isLeading: boolean] {
  const coach = useController((get) => newReviewCoach(get, game), game.id)
  const begins = coach.wantsToLead && mayBegin
  useEffect(() => {
    if (begins) coach.open()
  }, [begins, coach])
  useEffect(() => {
    if (mayPrepare) coach.prepare()
  }, [mayPrepare, coach])
  const isLeading = coach.isOpen || begins
  useHoldBack(isLeading, coach.close)
  return [coach, isLeading]
}
