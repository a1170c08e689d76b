// Runs beside the app's pages, in the browser's own time, and answers for the app's files when the network cannot.

/** The built files, and a name for just this set of them; both are written in when the app is built. */
declare const __APP_FILES__: readonly string[]
declare const __APP_VERSION__: string

interface LongEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}

interface FileRequest extends LongEvent {
  readonly request: Request
  respondWith(answer: Promise<Response>): void
}

declare const clients: { claim(): Promise<void> }

const appFiles = `app-${__APP_VERSION__}`
const pictures = 'app-assets'
/** Sets the colours before the first paint. */
const look = '/look.js'
const slowNetwork = 3000

/** A file is the same, however it was packed and whoever asks. */
const anyWay = { ignoreVary: true }

const on = <E extends Event>(name: string, listener: (event: E) => void) =>
  addEventListener(name, listener as EventListener)

on<LongEvent>('install', (event) => event.waitUntil(keepFiles()))

// The very first page was there before its worker: what it shows from now on is kept too.
on<LongEvent>('activate', (event) => event.waitUntil(Promise.all([forgetOldFiles(), clients.claim()])))

on<FileRequest>('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  // A player of sound asks for parts; those come from the server.
  if (request.method !== 'GET' || origin !== location.origin || request.headers.has('range')) return
  if (request.mode === 'navigate') {
    if (!/^\/(api|dev|graphql)\b/.test(pathname)) event.respondWith(openApp(request))
  } else if (pathname === look || pathname.startsWith('/static/')) event.respondWith(keptOr(request))
  else if (pathname.startsWith('/assets/')) event.respondWith(shownAtOnce(event))
})

/** Keeps the whole app. A file or two that a blocker in the browser refuses are no reason to keep nothing. */
async function keepFiles() {
  const cache = await caches.open(appFiles)
  let lost = __APP_FILES__
  // What a bad line has lost comes when it is asked for again.
  for (let tries = 0; tries < 3; tries++) lost = await keepEach(cache, lost)
  // When the line is lost, so is whatever has not come yet.
  if (lost.length > 5) throw new Error(`${lost.length} files did not come`)
  await Promise.all([keepPage(cache), keepFile(cache, look)])
}

async function keepPage(cache: Cache) {
  const page = await fetch('/')
  if (!page.ok || filesIn(await page.clone().text()).length === 0) throw new Error('The page did not come')
  await cache.put('/', page)
}

/** The page of the app names some; what a gateway shows in its place does not. */
const filesIn = (page: string) => Array.from(page.matchAll(/ (?:src|href)="(\/static\/[^"]+)"/g), ([, file]) => file!)

/** A gateway that wants its rules read answers with a page in the place of any file, as if all were well. */
const isFile = ({ ok, headers }: Response) => ok && !headers.get('Content-Type')?.startsWith('text/html')

/** Answers with those that did not come. */
async function keepEach(cache: Cache, files: readonly string[]): Promise<readonly string[]> {
  const kept = await Promise.allSettled(files.map((file) => keepFile(cache, file)))
  return files.filter((_, index) => kept[index]!.status === 'rejected')
}

async function keepFile(cache: Cache, file: string) {
  const answer = await fetch(file)
  if (isFile(answer)) return cache.put(file, answer)
  // What a filter says in its place keeps others waiting until somebody has heard it.
  await answer.body?.cancel()
  throw new Error(`${file} did not come`)
}

/** The pages of an older build are closed by now. */
async function forgetOldFiles() {
  for (const name of await caches.keys()) {
    if (name.startsWith('app-') && name !== appFiles && name !== pictures) await caches.delete(name)
  }
}

/** The newest build where the server answers soon, else the one on the device. */
async function openApp(request: Request): Promise<Response> {
  const kept = await caches.match('/')
  if (!kept) return fetch(request)
  const limit = new Promise<Response>((resolve) => setTimeout(resolve, slowNetwork, kept))
  const fresh = async () => {
    const answer = await fetch(request)
    if (answer.status >= 500) return kept
    await bringFilesOf(answer.clone())
    return answer
  }
  return Promise.race([fresh(), limit]).catch(() => kept)
}

/** Without its own script a page stays empty. The browser keeps what has come, and the page finds it there. */
async function bringFilesOf(page: Response) {
  const bring = async (file: string) => {
    if (await caches.match(file, anyWay)) return
    const answer = await fetch(file)
    if (!isFile(answer)) throw new Error(`${file} did not come`)
    await answer.blob()
  }
  await Promise.all(filesIn(await page.text()).map(bring))
}

/** The names of built files change with what is in them. */
async function keptOr(request: Request): Promise<Response> {
  return (await caches.match(request, anyWay)) ?? fetch(request)
}

/** Pictures and sounds keep their names: what is on the device shows, and the next time what the server has now. */
async function shownAtOnce(event: FileRequest): Promise<Response> {
  const { request } = event
  const cache = await caches.open(pictures)
  const kept = (await cache.match(request, anyWay)) ?? (await caches.match(request, anyWay))
  const fresh = fetch(request).then(async (answer) => {
    // A full device keeps nothing more, but shows what has come.
    if (answer.status === 200 && isFile(answer)) await cache.put(request, answer.clone()).catch(() => {})
    return answer
  })
  if (!kept) return fresh
  event.waitUntil(fresh.catch(() => {}))
  return kept
}
