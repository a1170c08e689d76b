import { type Context, signedIn } from '../context.ts'
import { mostSessions } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'

interface PushDevice {
  readonly provider: string
  readonly environment: string
  readonly token: string
  readonly authorizationStatus: string
  readonly appVersion: string
  readonly buildNumber: string
  readonly locale: string
  readonly distributionChannel: string
}

const longestToken = 4096
const longestText = 80

export const queries = {
  async pushDeviceState(_: unknown, context: Context) {
    const rows = await context.region.database.query(
      'select 1 from push_devices where player_id = $1 and device_id = $2',
      whoAndWhere(context),
    )
    return { enabled: rows.length > 0 }
  },
}

export const mutations = {
  async registerPushDevice({ input }: { input: PushDevice }, context: Context) {
    const { token, ...about } = input
    if (!token || token.length > longestToken || Object.values(about).some(({ length }) => length > longestText)) {
      throw new Refusal('PUSH_DEVICE_INVALID', 'This is no device that can be reached')
    }
    const { database } = context.region
    await database.transaction(async () => {
      // Each may take a device from somebody who takes another one from them.
      await database.hold(`${database.schema}:push devices`)
      // Whoever used the device before no longer hears of things there.
      await database.query('delete from push_devices where provider = $1 and token = $2', [input.provider, token])
      await database.query(
        `insert into push_devices (player_id, device_id, provider, environment, token, authorization_status,
           app_version, build_number, locale, distribution_channel)
         values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10)
         on conflict (player_id, device_id) do update set provider = $3, environment = $4, token = $5,
           authorization_status = $6, app_version = $7, build_number = $8, locale = $9, distribution_channel = $10,
           registered_at = now()`,
        [
          ...whoAndWhere(context),
          input.provider,
          input.environment,
          token,
          input.authorizationStatus,
          input.appVersion,
          input.buildNumber,
          input.locale,
          input.distributionChannel,
        ],
      )
      // Devices that were given away never say goodbye.
      await database.query(
        `delete from push_devices where player_id = $1 and device_id not in (
           select device_id from push_devices where player_id = $1 order by registered_at desc limit $2)`,
        [signedIn(context).id, mostSessions],
      )
    })
    return { enabled: true }
  },

  async unregisterPushDevice(_: unknown, context: Context) {
    await context.region.database.query(
      'delete from push_devices where player_id = $1 and device_id = $2',
      whoAndWhere(context),
    )
    return { ok: true }
  },
}

const whoAndWhere = (context: Context) => [signedIn(context).id, context.client.deviceId ?? '']
