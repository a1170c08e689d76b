import { useState } from 'react'
import type { Month } from '#features/gold/streak/month.ts'
import { BuyProtectionDialog, StreakView } from '#features/gold/streak/streak-view.tsx'
import { asked, sampleAnswer } from './people/people.ts'
import { Stage } from './stage.tsx'

const state = asked.get('state')
const today = new Date('2027-01-21T00:00:00Z')
const january = [2, 3, 4, 5, 6, 10, 11, 12, 13, 14, 15, 17, 18, 19, 20, 21]
const december = [7, 8, 9, 12, 13, 14, 21, 22, 23, 28, 30, 31]
const key = (month: string) => (day: number) => `${month}-${`${day}`.padStart(2, '0')}`
const active = state === 'new' ? [] : [...december.map(key('2026-12')), ...january.map(key('2027-01'))]

/** "?streak", "&state=new | full | poor | pending | loading | failed", "&ask" for the question before a purchase. */
export default function StreakPage() {
  const [month, setMonth] = useState<Month>()
  const [isAsking, setAsking] = useState(asked.has('ask'))
  return (
    <Stage>
      <StreakView
        days={sampleAnswer({
          today,
          streakDays: state === 'new' ? 0 : 12,
          recentActivity: new Set(active),
          streakFreeze: {
            held: state === 'full' ? 2 : state === 'new' ? 0 : 1,
            maxHeld: 2,
            price: 80,
            isProtected: state === 'full',
            isAtRisk: false,
            protectedDays: new Set(state === 'new' ? [] : ['2027-01-16']),
          },
        })}
        month={month}
        balance={sampleAnswer(state === 'poor' ? 35 : 340)}
        purchasing={false}
        pendingPurchase={state === 'pending'}
        onMonth={setMonth}
        onBuy={() => setAsking(true)}
        onResume={() => {}}
      />
      <BuyProtectionDialog
        open={isAsking}
        price={80}
        onConfirm={() => setAsking(false)}
        onClose={() => setAsking(false)}
      />
    </Stage>
  )
}
