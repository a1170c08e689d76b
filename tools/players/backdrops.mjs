// @ts-nocheck Drawings: nearly every value is a coordinate.
// Behind each head lies a large stone on a board of the player's own colour.
import { dark, f, light, tone, uid } from '../coaches/kit.mjs'

/** stone: shell, slate, wood, or none. */
export function backdrop(color, stone = 'shell') {
  const t = tone(light(color, 0.3), dark(color, 0.12), [20, 0, 170, 200])
  const at = [16, 72, 128, 184]
  const ink = dark(color, 0.4)
  const id = uid('s')
  const disc = {
    shell: ['#fffefa', '#f6f1e6', '#d9d0bf'],
    slate: ['#6d7686', '#343a46', '#15181f'],
    wood: ['#f9e0b0', '#eec487', '#cf9850'],
    soft: [light(color, 0.75), light(color, 0.56), light(color, 0.3)],
  }[stone]
  return (
    t.def +
    `<rect width="200" height="200" fill="${t.fill}"/><path d="${at.map((v) => `M${v} 0V200M0 ${v}H200`).join('')}" fill="none" stroke="${ink}" stroke-width="1.6" opacity=".3"/>` +
    (disc
      ? f`<radialGradient id="${id}" cx=".36" cy=".3" r=".8"><stop stop-color="${disc[0]}"/><stop offset=".6" stop-color="${disc[1]}"/><stop offset="1" stop-color="${disc[2]}"/></radialGradient><ellipse cx="103" cy="100" rx="84" ry="83" fill="${ink}" opacity=".32"/><circle cx="100" cy="94" r="83" fill="url(#${id})"/>`
      : '')
  )
}
/** A metal rim with one bead for each dan. */
export function rim(beads) {
  const places = Array.from({ length: beads }, (_, i) => {
    const a = ((-90 + (i - (beads - 1) / 2) * 12) * Math.PI) / 180
    return [100 + Math.cos(a) * 93.5, 100 + Math.sin(a) * 93.5]
  })
  const t = tone('#ffeeb0', '#a06c14', [20, 10, 170, 190], [0.55, '#e0a832'])
  return (
    t.def +
    `<circle cx="100" cy="100" r="94.500" fill="none" stroke="${t.fill}" stroke-width="11"/><circle cx="100" cy="100" r="89" fill="none" stroke="#7a5010" stroke-width="1.200" opacity=".7"/>` +
    places
      .map(
        ([x, y]) =>
          f`<circle cx="${x}" cy="${y + 0.6}" r="6.400" fill="#7a5010"/><circle cx="${x}" cy="${y}" r="5" fill="#fffbe8"/>`,
      )
      .join('')
  )
}
