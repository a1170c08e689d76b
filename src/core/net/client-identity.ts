import { provider } from '../container.ts'
import { hexadecimal, randomBytes } from '../ids.ts'
import { type Device, deviceProvider } from '../platform/device.ts'
import { type Distribution, distributionProvider } from '../platform/distribution.ts'
import { type Preferences, preferencesProvider } from '../platform/preferences.ts'

/** The version that this source stands for, where the shell does not tell its own. */
export const builtInClientVersion = '1.2.50+65'
export const gameProtocolVersion = 2
export const clientType = 'android'

/** Asked anew each time: players travel. */
export const deviceTimeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

const deviceIdKey = 'app.device_id.v1'
const sentChannels = ['WEBSITE', 'GOOGLE_PLAY', 'APP_MARKET', 'APP_STORE', 'MICROSOFT_STORE']

/** What the backend is told about the app and the device it runs on. */
export interface ClientFacts {
  readonly deviceId: string
  readonly brand: string
  readonly model: string
  /** Brand and model in one readable text. */
  readonly displayName: string
  readonly clientVersion: string
  readonly distributionChannel?: string
}

export class ClientIdentity {
  private loading: Promise<ClientFacts> | undefined

  constructor(
    private readonly preferences: Preferences,
    private readonly device: Device,
    private readonly distribution: Distribution,
  ) {}

  /** Read once; whatever the device does not tell keeps its stand-in. */
  load(): Promise<ClientFacts> {
    this.loading ??= this.read()
    return this.loading
  }

  private async read(): Promise<ClientFacts> {
    const [deviceId, device, distribution] = await Promise.all([
      this.readDeviceId(),
      this.device.read().catch(() => ({ manufacturer: '', brand: '', model: '' })),
      this.distribution.read().catch(() => undefined),
    ])
    const brand = brandName(device.manufacturer.trim() || device.brand.trim() || 'Android')
    const model = device.model.trim()
    const channel = distribution?.channel
    return {
      deviceId,
      brand,
      model,
      displayName: deviceDisplayName(brand, model),
      clientVersion: clientVersionText(distribution?.versionCode, distribution?.versionName) ?? builtInClientVersion,
      ...(channel && sentChannels.includes(channel) && { distributionChannel: channel }),
    }
  }

  private async readDeviceId(): Promise<string> {
    const stored = await this.preferences.readText(deviceIdKey).catch(() => undefined)
    const deviceId = stored?.trim().slice(0, 128) || hexadecimal(randomBytes(16))
    if (deviceId !== stored) await this.preferences.write(deviceIdKey, deviceId).catch(() => {})
    return deviceId
  }
}

const brandNames: Readonly<Record<string, string>> = {
  xiaomi: 'Xiaomi',
  redmi: 'Redmi',
  huawei: 'Huawei',
  honor: 'HONOR',
  oppo: 'OPPO',
  vivo: 'vivo',
  iqoo: 'iQOO',
  realme: 'realme',
  oneplus: 'OnePlus',
  samsung: 'Samsung',
  google: 'Google',
  apple: 'Apple',
  meizu: 'Meizu',
  motorola: 'Motorola',
  sony: 'Sony',
  lenovo: 'Lenovo',
  zte: 'ZTE',
  nubia: 'Nubia',
  asus: 'ASUS',
}

export function brandName(brand: string): string {
  const key = brand.trim().toLowerCase()
  return Object.hasOwn(brandNames, key) ? brandNames[key]! : brand.charAt(0).toUpperCase() + brand.slice(1)
}

const platformNames = { ios: 'iOS', android: 'Android', macos: 'macOS', windows: 'Windows' }

/** Many models bear their brand's name already. A device that tells neither goes by its platform. */
export function deviceDisplayName(brand: string, model: string, platform = clientType): string {
  const name = model.toLowerCase().startsWith(brand.toLowerCase()) ? model : `${brand} ${model}`.trim()
  return name || (platformNames[platform as keyof typeof platformNames] ?? 'Web')
}

/** "1.3" with build 70 reads 1.3.0+70; undefined for a build or a name of another form. */
export function clientVersionText(versionCode = 0, versionName = ''): string | undefined {
  const name = versionName.trim()
  if (versionCode < 1 || !/^\d+\.\d+(\.\d+)?$/.test(name)) return undefined
  return `${name.split('.').length === 2 ? `${name}.0` : name}+${versionCode}`
}

export const clientIdentityProvider = provider(
  (get) => new ClientIdentity(get(preferencesProvider), get(deviceProvider), get(distributionProvider)),
)
