import { expect, test } from 'vitest'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

test('an app gets the newest lines once it can use them', async () => {
  const manifest = (extractor: string, scene = 'aiGame') =>
    ask(
      server.home,
      `query featureSpeechManifest($scene: String!, $extractor: String!) {
        featureSpeechManifest(scene: $scene, extractor: $extractor, matcher: "runtime-feature-matcher/1",
          policy: "runtime-rule-evidence/1", packageSchemas: ["feature-speech-package/2"]) {
          epoch compatible revokedHashes active { packageKey revision contentSha256 } } }`,
      { scene, extractor },
    )
  const { data } = await manifest('go-basic-rules/2')
  expect(data).toMatchObject({ epoch: data.active.revision, compatible: true, revokedHashes: [] })
  expect((await manifest('go-basic-rules/1')).data.compatible).toBe(false)
  expect((await manifest('go-basic-rules/2', 'elsewhere')).data.active).toBeNull()

  const fetch = (name: object) =>
    ask(
      server.home,
      `query featureSpeechPackage($packageKey: String!, $revision: Int!, $contentSha256: String!) {
        featureSpeechPackage(packageKey: $packageKey, revision: $revision, contentSha256: $contentSha256) }`,
      { ...data.active, ...name },
    )
  expect(JSON.parse((await fetch({})).data)).toMatchObject(data.active)
  expect((await fetch({ revision: 999 })).code).toBe('PACKAGE_NOT_FOUND')
})

test('a position that no game leads to is refused', async () => {
  const player = await newPlayer(server.home)
  const look = (input: object, by?: typeof player) =>
    ask(
      server.home,
      `query runtimeRuleFeatures($input: RuntimeRuleFeaturesInput!) {
        runtimeRuleFeatures(input: $input) { schemaVersion } }`,
      {
        input: {
          boardSize: 9,
          setup: [],
          initialPlayer: 'BLACK',
          history: [{ color: 'WHITE', x: 1, y: 1, pass: false }],
          koRule: 'SIMPLE',
          historyStatus: 'COMPLETE',
          rulesKey: 'chinese',
          komiMilli: 7500,
          extractor: 'go-basic-rules/2',
          ...input,
        },
      },
      by,
    )
  expect((await look({}, player)).code).toBe('INVALID_POSITION')
  expect((await look({ boardSize: 1000 }, player)).code).toBe('INVALID_POSITION')
  expect((await look({})).code).toBe('UNAUTHENTICATED')
})
