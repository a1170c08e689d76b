/*
 * Pins down which flaws in a quota's JSON are mended and which are thrown.
 */
import { expect, it } from 'vitest'
import { JsonTypeError } from '../json.ts'
import { parseUsageQuota } from './usage-quota.ts'

it('reads a quota leniently, but no text for a number', () => {
  // The fraction is cut, 5.9 to 5, and an unreadable date becomes undefined.
  expect(parseUsageQuota({ resourceCode: 'LADDER_HINT', limit: 5.9, resetsAt: 'soon' })).toEqual({
    resourceCode: 'LADDER_HINT',
    mode: 'NONE',
    limit: 5,
    used: 0,
    remaining: undefined,
    resetsAt: undefined,
  })
  expect(() => parseUsageQuota({ limit: '5' })).toThrow(JsonTypeError)
})
