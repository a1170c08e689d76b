import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { legalDocuments, legalLocales } from './documents.ts'

test.each(legalLocales)('%s has the same documents and chapters as English', (locale) => {
  const outline = (language: string) =>
    legalDocuments(language).map(({ documentType, body }) => [documentType, body.match(/^\d+\. /gm)])
  expect(outline(locale)).toEqual(outline('en'))
  for (const { body, checksum, title, summary } of legalDocuments(locale)) {
    expect(checksum).toBe(createHash('sha256').update(body).digest('hex'))
    expect([title, summary].every((text) => text.length > 0 && !text.includes('\n'))).toBe(true)
  }
})
