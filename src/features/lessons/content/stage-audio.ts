import { isJsonMap, type JsonMap, jsonMapsIn, optionalTextForm, trimmedText } from '#core/json.ts'

/** Where a battle uses a recording. */
interface MediaCue {
  readonly assetId: string
  readonly role: string
  readonly variantKey: string
  readonly beatId: string
}

const text = (value: unknown): string => optionalTextForm(value) ?? ''

const cuesIn = (value: unknown): readonly MediaCue[] =>
  jsonMapsIn(value).map(({ assetId, role, variantKey, beatId }) => ({
    assetId: text(assetId),
    role: text(role),
    variantKey: text(variantKey),
    beatId: text(beatId),
  }))

const fileOf = (value: unknown): string | undefined =>
  isJsonMap(value) ? (trimmedText(value.href) ?? trimmedText(value.url)) : undefined

/** The recordings of a battle, for one of the two languages of lessons ("zh-CN" or "en"). */
export class StageMediaLibrary {
  private readonly byVariant = new Map<string, string>()
  private readonly byAsset = new Map<string, string>()

  constructor(assets: unknown, locale: string) {
    for (const asset of jsonMapsIn(assets)) this.add(asset, locale)
  }

  private add({ id: given, type, shared, variants }: JsonMap, locale: string) {
    const id = text(given)
    if (!id || (type != null && type !== 'audio')) return
    const files = Object.entries(isJsonMap(variants) ? variants : {}).flatMap(([key, variant]) => {
      const file = fileOf(variant)
      if (!file) return []
      this.byVariant.set(`${id}|${key}`, file)
      return [{ file, isOwn: (variant as JsonMap).locale === locale || key.startsWith(`${locale}:`) }]
    })
    const usual = fileOf(shared) ?? (files.find(({ isOwn }) => isOwn) ?? files[0])?.file
    if (usual && !this.byAsset.has(id)) this.byAsset.set(id, usual)
  }

  private find({ assetId, variantKey }: MediaCue): string | undefined {
    return this.byVariant.get(`${assetId}|${variantKey}`) ?? this.byAsset.get(assetId)
  }

  private first(cues: readonly MediaCue[]): string | undefined {
    for (const cue of cues) {
      const file = this.find(cue)
      if (file) return file
    }
    return undefined
  }

  /** What is said when the battle begins. */
  initialNarration(media: unknown): string | undefined {
    const cues = cuesIn(media).filter(({ beatId }) => !beatId)
    const inRole = (role: string) => this.first(cues.filter((cue) => cue.role === role))
    return inRole('narration') ?? inRole('initial') ?? this.first(cues)
  }

  /** What is said to one of its moves. */
  beat(media: unknown, beatId: string | undefined): string | undefined {
    return beatId ? this.first(cuesIn(media).filter((cue) => cue.beatId === beatId)) : undefined
  }
}
