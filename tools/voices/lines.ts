// Tells make.py what is said aloud: the file of each recording, who speaks, and the words.
import { courseContentLocales } from '#core/l10n/locale.ts'
import { hasBlanks } from '#features/coach/catalogue/catalogue.ts'
import { speakersOf } from '#server/coaches/coaches.ts'
import { recordingFile } from '#server/coaches/voices.ts'
import { courseIn, examsIn, lessonIn } from '#server/lessons/content.ts'
import { Narration } from '#server/lessons/narration.ts'

const said = new Map<string, readonly [coach: string, text: string]>()

const note = (coach: string, text: string) => {
  if (text) said.set(recordingFile(coach, text), [coach, text])
  return undefined
}

for (const locale of ['zhCn', 'en'] as const) {
  for (const { slug, lines } of speakersOf(courseContentLocales[locale].wireValue)) {
    // Nobody knows beforehand what fills a blank.
    for (const { text } of lines) if (!hasBlanks(text)) note(slug, text)
  }
  const sections = courseIn(locale).lessons.flatMap(({ slug, structure: { role } }) =>
    role === 'TEACHING' ? lessonIn(slug, locale)!.sections : [],
  )
  new Narration(locale, note).of([...sections, ...examsIn(locale)].flatMap(({ segments }) => segments))
}
console.log(JSON.stringify(Object.fromEntries(said)))
