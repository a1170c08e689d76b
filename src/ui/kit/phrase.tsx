import { Fragment, type ReactNode } from 'react'
import { useAppLocale } from '#ui/texts.ts'

let segmenter: Intl.Segmenter | undefined

/** Runs of letters or signs that no line may end in. */
function wordsOf(text: string): string[] {
  segmenter ??= new Intl.Segmenter('zh', { granularity: 'word' })
  const words: string[] = []
  let isAfterWord = false
  for (const { segment, isWordLike = false } of segmenter.segment(text)) {
    // Around signs and spaces browsers know by themselves where a line may end.
    if (isAfterWord && isWordLike) words.push(segment)
    else words.push((words.pop() ?? '') + segment)
    isAfterWord = isWordLike
  }
  return words
}

/** A short text in lines of equal length. Chinese has no spaces: without this its lines would end inside words. */
export function Phrase({ children }: { children: ReactNode }) {
  const locale = useAppLocale()
  if (typeof children !== 'string' || !locale.startsWith('zh')) return children
  return (
    <span className="break-keep">
      {wordsOf(children).map((word, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a word stays in its place.
        <Fragment key={place}>
          {place > 0 && <wbr />}
          {word}
        </Fragment>
      ))}
    </span>
  )
}
