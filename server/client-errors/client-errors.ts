import { createHash } from 'node:crypto'
import { clamp } from '#core/clamp.ts'
import { ulid } from '#core/ids.ts'
import { parseIsoDate } from '#core/json.ts'
import type { Context } from '../context.ts'
import { passDoorFrom } from '../players/limits.ts'
import { Refusal } from '../refusal.ts'

interface Report {
  readonly clientOccurredAt: string
  readonly kind: string
  readonly typeName: string
  readonly message: string
  readonly stack?: string
  readonly appVersion: string
  readonly buildNumber?: string
  readonly platform: string
  readonly osVersion?: string
  readonly locale?: string
  readonly route?: string
  readonly requestId?: string
  readonly installId?: string
  readonly userNote?: string
  readonly occurrenceCount?: number
}

const longest = 500
const longestText = 8000

export const mutations = {
  async reportClientError({ input }: { input: Report }, { region, client, caller }: Context) {
    await passDoorFrom(region, 'report', client)
    const occurredAt = parseIsoDate(input.clientOccurredAt)
    if (!occurredAt) throw new Refusal('INVALID_REPORT', 'The report has no proper time')
    const cut = (text?: string, length = longest) => text?.slice(0, length) ?? null
    const installId = input.installId ?? client.deviceId
    const same = [installId, occurredAt.toISOString(), input.kind, input.typeName, input.message]
    const digest = createHash('sha256').update(JSON.stringify(same)).digest('hex')
    const id = ulid()
    const [row] = await region.database.query<{ id: string }>(
      `insert into client_errors (id, digest, player_id, install_id, kind, type_name, message, stack, app_version,
         build_number, platform, os_version, locale, route, request_id, user_note, occurrence_count, occurred_at)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11, $12, $13, $14, $15, $16, $17, $18)
       on conflict (digest) do update set occurrence_count = greatest(client_errors.occurrence_count, excluded.occurrence_count)
       returning id`,
      [
        id,
        digest,
        caller?.id ?? null,
        cut(installId),
        cut(input.kind),
        cut(input.typeName),
        cut(input.message, longestText),
        cut(input.stack, longestText),
        cut(input.appVersion),
        cut(input.buildNumber),
        cut(input.platform),
        cut(input.osVersion),
        cut(input.locale),
        cut(input.route),
        cut(input.requestId),
        cut(input.userNote, longestText),
        clamp(input.occurrenceCount ?? 1, 1, 999),
        occurredAt,
      ],
    )
    return { accepted: true, reportId: row!.id, duplicate: row!.id !== id }
  },
}
