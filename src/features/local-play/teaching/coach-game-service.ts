import { provider } from '#core/container.ts'
import type { OfflineAiLevel } from '#core/engine/weights/grades.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { type JsonMap, jsonMapOrEmpty, optionalTextForm } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { type BothWays, bothWaysProvider } from '#core/net/both-ways.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseUsageQuota, type UsageQuota, usageQuotaFields } from '#core/net/usage-quota.ts'
import type { Outbox } from '#core/outbox.ts'
import { outbox } from '#features/account/outbox.ts'

export type ColorChoice = StoneColor | 'random'

/** What a player asks for. The id names the game from then on; the same id again asks for the same game. */
export interface CoachGameWish {
  readonly clientSessionId: string
  readonly coachSlug: string
  readonly level: OfflineAiLevel
  readonly color: ColorChoice
}

export interface CoachGameStart {
  readonly sessionKey: string
  readonly execution: string
  readonly engineProfileKey: string
  readonly humanColor: StoneColor | undefined
  readonly hintQuota: UsageQuota
}

export interface CoachHintGrant {
  readonly granted: boolean
  readonly hintQuota: UsageQuota
}

/** Grants games against coaches and the hints in them, and hears how the games end. */
export interface CoachGameService {
  startCoachGame(wish: CoachGameWish): Promise<CoachGameStart>
  grantHint(clientSessionId: string, clientHintId: string, moveNumber: number): Promise<CoachHintGrant>
  endCoachGame(variables: JsonMap): Promise<void>
}

const tiers: Readonly<Record<OfflineAiLevel, string>> = {
  beginner: 'ENTRY',
  intermediate: 'ADVANCING',
  advanced: 'ADVANCED',
}

/** How the server names the strength that this app plays a level with. */
const localEngineProfileKey = (level: OfflineAiLevel): string => `local.${tiers[level].toLowerCase()}.v1`

/** Whether this device can play what was granted. */
export function isUsableLocalSession(start: CoachGameStart, level: OfflineAiLevel): boolean {
  const { execution, sessionKey, humanColor, engineProfileKey } = start
  return execution === 'LOCAL' && sessionKey !== '' && !!humanColor && engineProfileKey === localEngineProfileKey(level)
}

const startOperation = loudGql`
  mutation startCoachGame($input: StartCoachGameInput!) {
    startCoachGame(input: $input) {
      sessionKey execution engineProfileKey humanColor replayed sessionQuota { ${usageQuotaFields} }
      hintQuota { ${usageQuotaFields} }
    }
  }`

const hintOperation = loudGql`
  mutation useCoachGameHint($input: UseCoachGameHintInput!) {
    useCoachGameHint(input: $input) { granted reason hintQuota { ${usageQuotaFields} } }
  }`

const endOperation = gql`
  mutation endCoachGame($input: EndCoachGameInput!) {
    endCoachGame(input: $input) { sessionKey gameRecordId replayed }
  }`.changes('game-records')

const colorOfName: Readonly<Record<string, StoneColor>> = { BLACK: 'black', WHITE: 'white' }

function parseStart(value: unknown): CoachGameStart {
  const start = jsonMapOrEmpty(value)
  return {
    sessionKey: optionalTextForm(start.sessionKey) ?? '',
    execution: optionalTextForm(start.execution) ?? '',
    engineProfileKey: optionalTextForm(start.engineProfileKey) ?? '',
    humanColor: colorOfName[String(start.humanColor)],
    hintQuota: parseUsageQuota(start.hintQuota),
  }
}

const gameEnds = outbox<JsonMap, void>('coach-games', {
  operation: endOperation,
  variables: (variables) => variables,
  parse: () => {},
})

export class BackendCoachGameService implements CoachGameService {
  constructor(
    private readonly api: ApiClient,
    private readonly ways: Pick<BothWays, 'ask'>,
    private readonly ends: Pick<Outbox<JsonMap, void>, 'add'>,
  ) {}

  startCoachGame({ clientSessionId, coachSlug, level, color }: CoachGameWish): Promise<CoachGameStart> {
    const input = {
      clientSessionId,
      coachSlug,
      strengthTier: tiers[level],
      boardSize: 9,
      handicap: 0,
      humanColor: color.toUpperCase(),
      rules: 'chinese',
    }
    return runGraphQlRequest(this.api, startOperation, { variables: { input }, parse: parseStart })
  }

  grantHint(clientSessionId: string, clientHintId: string, moveNumber: number): Promise<CoachHintGrant> {
    // The game stands still meanwhile.
    return this.ways.ask(hintOperation, {
      variables: { input: { clientSessionId, clientHintId, moveNumber } },
      parse(value) {
        const { granted, hintQuota } = jsonMapOrEmpty(value)
        return { granted: granted === true, hintQuota: parseUsageQuota(hintQuota) }
      },
      brief: true,
    })
  }

  async endCoachGame(variables: JsonMap): Promise<void> {
    // A game has one end, however often it is told.
    await this.ends.add(variables, optionalTextForm(jsonMapOrEmpty(variables.input).clientSessionId))
  }
}

const guestKey = 'guest:'

const noHints: UsageQuota = {
  resourceCode: 'COACH_PLAY_HINT',
  mode: 'NONE',
  limit: undefined,
  used: 0,
  remaining: undefined,
  resetsAt: undefined,
}

/** Grants everything but hints, and asks nobody. */
export const guestCoachGameService: CoachGameService = {
  async startCoachGame({ clientSessionId, level, color }) {
    return {
      sessionKey: guestKey + clientSessionId,
      execution: 'LOCAL',
      engineProfileKey: localEngineProfileKey(level),
      humanColor: color === 'random' ? (Math.random() < 0.5 ? 'black' : 'white') : color,
      hintQuota: noHints,
    }
  },
  grantHint: async () => ({ granted: false, hintQuota: noHints }),
  endCoachGame: async () => {},
}

export const coachGameServiceProvider = provider<CoachGameService>(
  (get) => new BackendCoachGameService(get(apiClientProvider), get(bothWaysProvider), get(gameEnds)),
)

/** A game goes on with whoever granted it, whoever has signed in since. Whose games they are tells it, too. */
export const serviceForSession = (sessionKey: string | undefined, backend: CoachGameService): CoachGameService =>
  sessionKey?.startsWith(guestKey) ? guestCoachGameService : backend
