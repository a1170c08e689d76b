import { textZoom } from '../layout.ts'

/** Chinese and Japanese may end a line after any character. */
const gaps = /[\s\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]+/u

/** For a text in a `@container`: so many letters fit beside each other, unless that took tiny ones. */
const fitting = (letters: number, widthByHeight: number, least: number) =>
  `clamp(${least}em, 100cqi / ${(letters * widthByHeight * textZoom()).toFixed(2)}, 1em)`

/** How many letters of a name can't be parted. */
export const longestWord = (name: string) => Math.max(...name.split(gaps).map(({ length }) => length))

/** The longest word of a name doesn't break. */
export const wholeWords = (name: string) => fitting(longestWord(name), 0.72, 0.6875)

/** A title in display letters stands on one line. */
export const wholeLine = (title: string) => fitting(title.length, 0.55, 0.75)
