// @ts-nocheck Drawings: nearly every value is a coordinate.
// Puts one player together: backdrop, hair behind, clothes, head, hair in front, hat, keepsake.
import { animals } from './animals.mjs'
import { backdrop, rim } from './backdrops.mjs'
import { clothes, hats, keepsakes } from './dress.mjs'
import { styles, tones } from './hair.mjs'
import { head, neck } from './people.mjs'
import { things } from './things.mjs'

// Under these hats no hair shows above the brim; a headscarf hides it all.
const brims = [
  'beanie',
  'bobble',
  'cap',
  'back',
  'flat',
  'straw',
  'helmet',
  'officer',
  'rain',
  'chef',
  'kerchief',
  'beret',
  'turban',
  'ushanka',
]
// Long hair lies over the ears.
const long = ['bob', 'hime', 'straight', 'wave', 'cloud', 'mane']
const call = (table, [name, ...rest]) => table[name](...rest)
const several = (v) => (v ? (Array.isArray(v[0]) ? v : [v]) : [])

export function figure(p) {
  if (p.animal) return animals[p.animal](p)
  if (p.thing) return things[p.thing](p)
  const c = tones[p.hair?.[1] ?? 'brown']
  const hair = p.hair ? styles[p.hair[0]](c, p.hair[2]) : {}
  const hidden = p.hat?.[0] === 'hijab'
  const under = brims.includes(p.hat?.[0]) ? ' clip-path="url(#brim)"' : ''
  const [cloth, ...colors] = p.wears
  const tilt = p.tilt ? ` transform="rotate(${p.tilt} 100 160)"` : ''
  const top = p.hat ? call(hats, p.hat) : ''
  return (
    (under && '<clipPath id="brim"><path d="M-20 56H220V220H-20Z"/></clipPath>') +
    (hidden ? '' : `<g${tilt}><g${under}>${hair.behind ?? ''}</g></g>`) +
    neck(p) +
    clothes[cloth](p, ...colors) +
    `<g${tilt}>${head({ ...p, ears: !long.includes(p.hair?.[0]) }, hidden ? '' : hair.fringe, c[0])}${hidden ? '' : `<g${under}>${hair.front ?? ''}</g>`}${top}${several(
      p.with,
    )
      .map((k) => call(keepsakes, k))
      .join('')}</g>`
  )
}
/** shape: round (clear corners) or square. */
export function portrait(p, { round = false, size = 200 } = {}) {
  const inner =
    backdrop(p.ground, p.stone) +
    `<g transform="translate(100 100) scale(${p.zoom ?? (p.skin === undefined ? 1 : 1.08)}) translate(-100 ${-100 + (p.drop ?? 4)})">${figure(p)}</g>`
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 200" width="${size}" height="${size}">${round ? `<clipPath id="round"><circle cx="100" cy="100" r="99.500"/></clipPath><g clip-path="url(#round)">${inner}</g>` : inner}${p.beads ? rim(p.beads) : ''}</svg>`.replace(
    /(\.\d)00\b/g,
    '$1',
  )
}
