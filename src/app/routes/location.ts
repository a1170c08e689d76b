/** A place in the app as its address tells it: "/problems/42?pool=GRADE". */
export interface AppLocation {
  readonly path: string
  readonly query: URLSearchParams
}

/** A path may end in a slash, or in the full stop of a sentence; the app knows it without. */
export function parseLocation(address: string): AppLocation {
  const [withoutHash = ''] = address.split('#', 1)
  const [path = '', ...search] = withoutHash.split('?')
  return { path: path.replace(/(?<=.)[/.]+$/, '') || '/', query: new URLSearchParams(search.join('?')) }
}

/** The address of a path with those query values that are set. */
export function locationOf(path: string, query: Readonly<Record<string, string | undefined>> = {}): string {
  const set = Object.entries(query).filter((entry): entry is [string, string] => entry[1] !== undefined)
  return set.length ? `${path}?${set.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')}` : path
}

export function addressOf({ path, query }: AppLocation): string {
  const search = query.toString()
  return search ? `${path}?${search}` : path
}

export type PathParams = Readonly<Record<string, string>>

/** Matches a whole path against "/game-records/:id/report"; a value is handed over as it stands in the path. */
export function matchPath(pattern: string, path: string): PathParams | undefined {
  const wanted = pattern.split('/')
  const given = path.split('/')
  if (wanted.length !== given.length) return undefined
  const params: Record<string, string> = {}
  for (const [i, name] of wanted.entries()) {
    const value = given[i]!
    if (name.startsWith(':') && value) params[name.slice(1)] = value
    else if (name !== value) return undefined
  }
  return params
}

/** Decodes "%2F" and the like; a broken escape stays as it is. */
export function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}
