import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { observable, runInAction } from 'mobx'
import { expect, it, vi } from 'vitest'
import { type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import type { Viewer } from '../viewer.ts'
import { LegalConsentGate } from './legal-consent-gate.ts'
import { LegalRepository } from './legal-repository.ts'

const published = (id: string, changes = {}) => {
  const body = `The text of ${id}`
  const checksum = bytesToHex(sha256(utf8ToBytes(body)))
  return { id, title: id, summary: '', version: '1', body, checksum, effectiveAt: '2026-01-01T00:00:00Z', ...changes }
}

function repository(answers: Record<string, TestAnswer>) {
  const backend = testBackend(({ operationName }) => answers[operationName]!)
  return { ...backend, answers, legal: new LegalRepository(backend.api, backend.preferences) }
}

const documents = (...list: object[]) => ({ data: { legalDocuments: { ready: true, documents: list } } })
const status = (...ids: string[]) => ({
  data: { legalConsentStatus: { ready: true, pendingIds: ids, documents: ids.map((id) => published(id)) } },
})

it.each([
  ['changed on the way', documents(published('terms', { body: 'Other' })), 'checksum'],
  ['that does not come', 503, '503'],
])('reads the copy on the device in the place of a text %s', async (_, broken, reason) => {
  const { legal, answers } = repository({ legalDocuments: documents(published('terms')) })
  expect(await legal.legalDocuments('en')).toMatchObject({ fromCache: false })
  answers.legalDocuments = broken
  expect(await legal.legalDocuments('en', true)).toMatchObject({ fromCache: true, documents: [{ id: 'terms' }] })
  await expect(legal.legalDocuments('en')).rejects.toThrow(reason)
  await expect(legal.legalDocuments('ja', true)).rejects.toThrow(reason)
})

it.each([
  ['all that is asked', ['b', 'a'], true],
  ['less than is asked', ['a', 'b', 'c'], false],
])('hands in an agreement to %s', async (_, asked, isAccepted) => {
  const { legal, sent } = repository({
    legalDocuments: documents(published('a'), published('b')),
    legalConsentStatus: status(...asked),
    acceptLegalDocuments: { data: { acceptLegalDocuments: { ready: true, documents: [] } } },
  })
  legal.recordPendingConsent('en', await legal.legalDocuments('en'))
  await legal.legalConsentStatus('en')
  await legal.legalConsentStatus('en')
  const accepted = sent.filter(({ operationName }) => operationName === 'acceptLegalDocuments')
  expect(accepted.map(({ variables }) => variables)).toEqual(isAccepted ? [{ locale: 'en', documentIds: asked }] : [])
})

it('agrees to nothing that was read from the device', async () => {
  const { legal, answers } = repository({ legalDocuments: documents(published('terms')) })
  await legal.legalDocuments('en')
  answers.legalDocuments = 503
  const copy = await legal.legalDocuments('en', true)
  expect(() => legal.recordPendingConsent('en', copy)).toThrow('Fresh documents required')
})

it('asks for the consent once for each account and language', () => {
  const session = observable({ isReady: false, viewer: undefined as Viewer | undefined, isGuestActive: true })
  const locale = observable.box('en')
  const legalConsentStatus = vi.fn(async () => Promise.reject(new Error('No network')))
  const region = { value: { id: '', apiOrigin: 'https://api', wsUrl: '' } }
  const stop = new LegalConsentGate(session, region, { legalConsentStatus }).start(() => locale.get())
  const change = (changes: Partial<typeof session>) => runInAction(() => Object.assign(session, changes))
  const viewer = { id: 'mei', profileVersion: 1 } as Viewer
  change({ isReady: true })
  change({ viewer })
  change({ viewer: { ...viewer, profileVersion: 2 } })
  runInAction(() => locale.set('ja'))
  stop()
  change({ viewer: undefined })
  expect(legalConsentStatus.mock.calls).toEqual([['en'], ['en'], ['ja']])
})
