import { Fragment } from 'react'
import { Phrase } from './phrase.tsx'

/** What is joined by " · ". Lines end between two facts if they can, and then the dot goes out of sight. */
export function Facts({ children }: { children: string }) {
  const facts = children.split(' · ')
  if (facts.length === 1) return <Phrase>{children}</Phrase>
  return facts.map((fact, place) => {
    const isLast = place === facts.length - 1
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a fact stays in its place.
      <Fragment key={place}>
        <span className="fact">
          <Phrase>{fact}</Phrase>
          {!isLast && <i>&nbsp;·</i>}
        </span>
        {!isLast && <span className="dot"> </span>}
      </Fragment>
    )
  })
}
