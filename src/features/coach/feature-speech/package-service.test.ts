import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { digestOf } from '#core/digest.ts'
import type { JsonMap } from '#core/json.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { FeatureSpeechPackageService } from './package-service.ts'
import { canonicalPackageJson } from './speech-package.ts'
import { nearDesk } from './test-engine.ts'

const whole = JSON.parse(readFileSync('public/assets/coach/feature_speech.json', 'utf8'))

/** A small package for these scenes. */
function makePackage(revision: number, scenes = ['aiGame'], packageKey = 'lines') {
  const [rule] = whole.payload.rules
  const payload = {
    ...whole.payload,
    techniqueKeys: rule.binding.conditions.map(({ featureKey }: JsonMap) => featureKey),
    rules: scenes.map((scene) => ({ ...rule, key: `${scene}.${revision}`, binding: { ...rule.binding, scene } })),
  }
  const contentSha256 = digestOf(canonicalPackageJson(payload))
  const name = { packageKey, revision, contentSha256 }
  return { name, text: JSON.stringify({ schemaVersion: whole.schemaVersion, ...name, payload }) }
}

type Made = ReturnType<typeof makePackage>

const bundled = makePackage(1)

/** A device, on which the app can be started more than once. */
function newDevice() {
  const server = { manifest: {}, text: '', fetched: 0 }
  const { api, preferences } = testBackend(({ operationName }) => {
    if (operationName === 'featureSpeechPackage') server.fetched++
    const manifest = { epoch: 0, compatible: true, revokedHashes: [], active: null, ...server.manifest }
    return { data: { featureSpeechManifest: manifest, featureSpeechPackage: server.text } }
  })
  const files = memoryFiles()
  const start = () => {
    const speech = new FeatureSpeechPackageService({
      api,
      preferences,
      files,
      desk: nearDesk(),
      loadBundled: async () => bundled.text,
    })
    return {
      speech,
      async active() {
        await speech.loadStoredPackage('aiGame')
        return speech.activePackageFor('aiGame')?.revision
      },
      async hear(manifest: JsonMap, { text }: Made = bundled) {
        Object.assign(server, { manifest, text })
        await speech.refreshFromManifest('aiGame')
        return speech.activePackageFor('aiGame')?.revision
      },
    }
  }
  return { server, start }
}

test('until the server speaks, the lines of the app do', async () => {
  const { start } = newDevice()
  const app = start()
  expect([await app.active(), await app.hear({ epoch: 0 })]).toEqual([1, 1])
  await app.speech.loadStoredPackage('gameReview')
  expect(app.speech.activePackageFor('gameReview')).toBeUndefined()
})

test('a newer package is fetched once and is there at the next start', async () => {
  const { server, start } = newDevice()
  const newer = makePackage(2)
  const app = start()
  expect(await app.hear({ epoch: 2, active: newer.name }, newer)).toBe(2)
  expect(await app.hear({ epoch: 3, active: newer.name }, newer)).toBe(2)
  expect(await start().active()).toBe(2)
  expect(server.fetched).toBe(1)
  expect(await start().hear({ epoch: 1, active: null })).toBe(2)
})

test.each<[string, JsonMap, Made]>([
  [
    'tampered with',
    { active: makePackage(2).name },
    { ...bundled, text: makePackage(2).text.replace('"tier":0', '"tier":1') },
  ],
  ['not the one that was named', { active: makePackage(2).name }, makePackage(3)],
  ['for another scene', { active: makePackage(2, ['gameReview']).name }, makePackage(2, ['gameReview'])],
  ['taken back', { active: makePackage(2).name, revokedHashes: [makePackage(2).name.contentSha256] }, makePackage(2)],
  ['other content under the same number', { active: makePackage(1, ['aiGame', 'gameReview']).name }, bundled],
  ['for a newer app', { active: makePackage(2).name, compatible: false }, makePackage(2)],
])('a package is refused that is %s, and the coach goes on with the old one', async (_, manifest, made) => {
  const app = newDevice().start()
  expect(await app.hear({ epoch: 2, ...manifest }, made)).toBe(1)
})

test('what was taken back is silent at once and for good', async () => {
  const { start } = newDevice()
  const app = start()
  let told = 0
  app.speech.revocations.listen(() => told++)
  expect(await app.hear({ revokedHashes: [bundled.name.contentSha256] })).toBeUndefined()
  expect(await app.hear({ revokedHashes: [] })).toBeUndefined()
  expect([told, await start().active()]).toEqual([1, undefined])
})

test('after the server has spoken, the lines of the app do not stand in for what it took back', async () => {
  const { start } = newDevice()
  const newer = makePackage(2)
  const app = start()
  await app.hear({ epoch: 2, active: newer.name }, newer)
  await app.hear({ epoch: 2, active: newer.name, revokedHashes: [newer.name.contentSha256] }, newer)
  expect(await start().active()).toBeUndefined()
})

test('a package of a server that does not count yet is used, too', async () => {
  const { start } = newDevice()
  const newer = makePackage(2)
  expect(await start().hear({ epoch: 0, active: newer.name }, newer)).toBe(2)
  expect(await start().active()).toBe(2)
})

test('the server may want the coaches to say nothing', async () => {
  const { start } = newDevice()
  expect(await start().hear({ epoch: 4, active: null })).toBeUndefined()
  expect(await start().active()).toBeUndefined()
})
