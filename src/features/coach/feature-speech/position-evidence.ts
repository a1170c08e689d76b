import { inTime } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty, jsonMapsIn } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import {
  featureEvidenceInput,
  type RuntimePosition,
  runtimePositionKey,
} from '#core/position-features/runtime-position.ts'

const featuresOperation = gql`
  query runtimeRuleFeatures($input: RuntimeRuleFeaturesInput!) {
    runtimeRuleFeatures(input: $input) {
      schemaVersion
      analysis {
        schemaVersion qualityPolicyRevision positionKey
        result {
          schemaVersion producerVersion status reason
          before { color row col }
          after { color row col }
          facts {
            featureKey featureRevision timing assertion
            subject { kind color stones { x y } }
            parameters { libertyCount capturedCount connectedGroupCount ataris groups }
            evidence { source code evidenceClass targets { x y } }
          }
        }
      }
    }
  }`

const patience = 1500
const most = { answers: 64, characters: 2 ** 23, oneAnswer: 2 ** 21, atOnce: 8 }

const known = (value: unknown): JsonMap =>
  Object.fromEntries(Object.entries(jsonMapOrEmpty(value)).filter(([, entry]) => entry !== null))

/** An answer has a place for everything that a fact may carry; what it doesn't is empty there. */
function readEvidence(value: unknown): JsonMap | undefined {
  const { schemaVersion, analysis } = jsonMapOrEmpty(value)
  if (!isJsonMap(analysis) || !isJsonMap(analysis.result) || !Array.isArray(analysis.result.facts)) return undefined
  const facts = jsonMapsIn(analysis.result.facts).map((fact) => ({
    ...fact,
    parameters: known(fact.parameters),
    evidence: known(fact.evidence),
  }))
  return { schemaVersion, analysis: { ...analysis, result: { ...analysis.result, facts } } }
}

/**
 * What the server has found out about positions. It may know more than this version of the app does; where it does not
 * answer soon, the device looks for itself. A position is asked for once, however often the player comes back to it.
 */
export class PositionEvidence {
  private readonly answers = new Map<string, string>()
  private readonly asking = new Map<string, Promise<JsonMap | undefined>>()

  constructor(private readonly api: ApiClient) {}

  async look(position: RuntimePosition): Promise<JsonMap | undefined> {
    const key = runtimePositionKey(position)
    const kept = this.answers.get(key)
    if (kept !== undefined) {
      this.keep(key, kept)
      return JSON.parse(kept)
    }
    const asked = this.asking.get(key)
    if (asked || this.asking.size >= most.atOnce) return asked
    const asking = this.ask(key, position)
      .catch(() => undefined)
      .finally(() => this.asking.delete(key))
    this.asking.set(key, asking)
    return asking
  }

  private async ask(key: string, position: RuntimePosition) {
    const asked = runGraphQlRequest(this.api, featuresOperation, {
      variables: { input: featureEvidenceInput(position) },
      parse: readEvidence,
    })
    const evidence = await inTime(patience, asked)
    if (jsonMapOrEmpty(evidence?.analysis).positionKey !== key) return undefined
    const text = JSON.stringify(evidence)
    if (text.length <= most.oneAnswer) this.keep(key, text)
    return evidence
  }

  /** The one that was asked for last stays longest. */
  private keep(key: string, text: string) {
    this.answers.delete(key)
    this.answers.set(key, text)
    const size = () => [...this.answers.values()].reduce((sum, { length }) => sum + length, 0)
    while (this.answers.size > most.answers || size() > most.characters) {
      this.answers.delete(this.answers.keys().next().value!)
    }
  }
}

export const positionEvidenceProvider = provider((get) => new PositionEvidence(get(apiClientProvider)))
