import { pause } from '#core/alarm.ts'

const svgNamespace = 'http://www.w3.org/2000/svg'
/** So many milliseconds a picture inside is waited for that is still on its way. */
const patience = 3000
const isSafari = () => navigator.vendor.startsWith('Apple')

/**
 * A PNG of what an element shows, `scale` times as sharp as its CSS pixels. The browser draws a copy of the element
 * inside an SVG, which may load nothing: styles, typeface, pictures and canvases are put into it.
 */
export async function pictureOf(element: HTMLElement, scale = 3): Promise<Blob> {
  const { offsetWidth: width, offsetHeight: height } = element
  if (!width || !height) throw new Error('There is nothing to picture')
  const until = Date.now() + patience
  while (element.querySelector('[aria-busy]') && Date.now() < until) await pause(50)
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(await drawingOf(element, width, height))}`
  await image.decode()

  const canvas = document.createElement('canvas')
  canvas.width = width * scale
  canvas.height = height * scale
  const draw = () => canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  draw()
  if (isSafari()) {
    // Only now it looks for the pictures inside the drawing.
    await pause(300)
    draw()
  }
  const png = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
  if (!png) throw new Error('The picture could not be encoded')
  return png
}

async function drawingOf(element: HTMLElement, width: number, height: number): Promise<string> {
  const svg = document.createElementNS(svgNamespace, 'svg')
  // The style sheets find the app's look where they find it on the page: at the root.
  const { scheme, tactile } = document.documentElement.dataset
  const shape = { width, height, 'data-scheme': scheme ?? '', 'data-tactile': tactile ?? '' }
  for (const [name, value] of Object.entries(shape)) svg.setAttribute(name, String(value))

  const style = document.createElementNS(svgNamespace, 'style')
  style.textContent = await withFiles(
    [...document.styleSheets].flatMap((sheet) => Array.from(sheet.cssRules, (rule) => rule.cssText)).join('\n'),
  )
  // It puts shadows in wrong places once a drawing is made larger.
  if (isSafari()) style.textContent += '* { box-shadow: none !important; }'
  const frame = document.createElementNS(svgNamespace, 'foreignObject')
  frame.setAttribute('width', '100%')
  frame.setAttribute('height', '100%')
  const copy = element.cloneNode(true) as HTMLElement
  const { font, color, lineHeight } = getComputedStyle(element)
  Object.assign(copy.style, { font, color, lineHeight, width: `${width}px`, height: `${height}px`, margin: '0' })
  fixPictures(element, copy)
  copy.lang = document.documentElement.lang
  frame.append(copy)
  svg.append(style, frame)
  return withFiles(new XMLSerializer().serializeToString(svg))
}

/** Pictures and canvases of the copy show what those of the original do. */
function fixPictures(original: HTMLElement, copy: HTMLElement) {
  const copies = copy.querySelectorAll('img, canvas')
  original.querySelectorAll<HTMLImageElement | HTMLCanvasElement>('img, canvas').forEach((source, index) => {
    const fixed = document.createElement('img')
    fixed.className = source.className
    fixed.style.cssText = source.style.cssText
    fixed.width = source.offsetWidth
    fixed.height = source.offsetHeight
    fixed.src = source instanceof HTMLCanvasElement ? source.toDataURL() : dataOf(source)
    copies[index]!.replaceWith(fixed)
  })
}

function dataOf(image: HTMLImageElement): string {
  const canvas = document.createElement('canvas')
  // Drawings without a size of their own take that of their place.
  canvas.width = image.naturalWidth || 3 * image.offsetWidth
  canvas.height = image.naturalHeight || 3 * image.offsetHeight
  if (!canvas.width || !canvas.height) return 'data:,'
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  try {
    return canvas.toDataURL()
  } catch {
    // A host that lets its pictures be seen, but not read.
    return 'data:,'
  }
}

const ownFile = /url\((?:"|'|&quot;)?(\/[^)"'&]+)(?:"|'|&quot;)?\)/g

/** Puts the app's own files in the place of their addresses; one that can't be had is left out. */
async function withFiles(text: string): Promise<string> {
  const addresses = [...new Set(Array.from(text.matchAll(ownFile), ([, address]) => address!))]
  const files = new Map(
    await Promise.all(
      addresses.map(async (address) => [address, await dataAt(address).catch(() => 'data:,')] as const),
    ),
  )
  return text.replace(ownFile, (_, address: string) => `url(${files.get(address)})`)
}

async function dataAt(address: string): Promise<string> {
  const response = await fetch(address)
  const file = await response.blob()
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(reader.result as string)
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(file)
  })
}
