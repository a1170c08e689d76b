import { generateKeyPairSync } from 'node:crypto'
import { expect, test } from 'vitest'
import { loadTrustedPolicyKeys, verifyPolicy } from '#core/engine/practice/policy.ts'
import { aiPracticePreparationOperation, parseAiPracticePreparation } from '#core/engine/practice/preparation.ts'
import { newSeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'
import { publicKeyOf, readPolicyKey } from './policy-key.ts'

const { privateKey } = generateKeyPairSync('ed25519')
const policyKey = readPolicyKey(privateKey.export({ format: 'der', type: 'pkcs8' }).toString('base64'))
const server = testServer({ policyKey, housePlayers: false })

test('a device that knows the key believes what it is offered, and finds the model', async () => {
  const ann = await newSeatedPlayer(server.home)
  const client = { appVersion: '1.2.50+65', platform: 'ANDROID', abi: 'wasm32', installedModelReleaseIds: [] }
  const { data } = await ann.ask(aiPracticePreparationOperation.document, { input: { client } })
  const { policy, modelTransports } = parseAiPracticePreparation(data)
  const keys = loadTrustedPolicyKeys(JSON.stringify({ [policyKey.id]: publicKeyOf(policyKey.key) }))
  expect(verifyPolicy(keys, policy!)).toBe(true)
  const { byteSize, id } = policy!.plans[0]!.modelRelease
  expect(modelTransports[0]!.modelReleaseId).toBe(id)
  const file = await fetch(modelTransports[0]!.downloadUrl)
  expect((await file.arrayBuffer()).byteLength).toBe(byteSize)
})
