// @ts-nocheck Drawings: nearly every value is a coordinate.
// The waving arm as the app draws it over the figure; here it serves the resting sleeve and the contact sheet.
import { f, limb, mix, shape, uid, union } from './kit.mjs'
export const frames = {
  female: {
    shoulder: [
      [232, 224],
      [230.5, 221.5],
    ],
    elbow: [
      [194, 328],
      [182, 284],
    ],
    half: [15, 13, 13.6, 8.4],
    angle: [1.83, 4.37],
    length: [80, 78],
    hand: 1.03,
    seam: [238, 200.5],
    under: [231, 274],
    inset: [0.76, 0.82],
  },
  male: {
    shoulder: [
      [212, 196],
      [210.5, 193.5],
    ],
    elbow: [
      [172, 304],
      [171, 264],
    ],
    half: [19.6, 16.2, 16.9, 10],
    angle: [1.76, 4.44],
    length: [78, 76],
    hand: 1.16,
    seam: [217.5, 168.5],
    under: [211.5, 258],
    inset: [0.82, 0.88],
  },
}
const lerp = (a, b, t) => a + (b - a) * t,
  both = (a, b, t) => [lerp(a[0], b[0], t), lerp(a[1], b[1], t)]
const ease = (x1, y1, x2, y2, x) => {
  let lo = 0,
    hi = 1,
    t = x
  const b = (p, q, t) => 3 * p * t * (1 - t) ** 2 + 3 * q * t * t * (1 - t) + t ** 3
  for (let i = 0; i < 30; i++) {
    t = (lo + hi) / 2
    if (b(x1, x2, t) < x) lo = t
    else hi = t
  }
  return b(y1, y2, t)
}
export function hand(w, angle, k, open, sway) {
  const d = [Math.cos(angle), Math.sin(angle)],
    s = [-d[1], d[0]],
    P = (x, y) => [w[0] + d[0] * x * k + s[0] * y * k * open, w[1] + d[1] * x * k + s[1] * y * k * open]
  const finger = (base, turn, len, a, e) => {
    const p = P(...base),
      t = angle + turn
    return limb(p, [p[0] + Math.cos(t) * len * k, p[1] + Math.sin(t) * len * k], a * k, e * k)
  }
  const [a, b, c, e, m, g, h] = [
    [-3.5, -7.8],
    [11.5, -12],
    [26.2, -11.2],
    [28, 11.8],
    [31.2, 0],
    [11, 12.8],
    [-3.5, 8],
  ].map((p) => f`${P(...p)[0]} ${P(...p)[1]}`)
  return [
    `M${a}L${b}L${c}Q${m} ${e}L${g}L${h}Z`,
    finger([8.2, 9.6], (0.55 - 0.5 * sway) * open, 19.8, 4.4, 3.1),
    finger([27.5, 8.6], 0.7 * sway + 0.09, 26.2, 3.55, 2.45),
    finger([29.2, 2.9], 0.4 * sway + 0.01, 30.3, 3.7, 2.55),
    finger([28.2, -2.8], -0.06 - 0.2 * sway, 27.4, 3.5, 2.4),
    finger([25.8, -8.2], -0.15 - 0.6 * sway, 21.6, 3.15, 2.15),
  ]
}
/** Joints of the arm at a raise r from 0 (hanging) to 1 (waving). */
export function joints(sex, r = 0, swing = 0) {
  const m = frames[sex],
    S = both(...m.shoulder, r),
    E = both(...m.elbow, r),
    A = lerp(...m.angle, r) + swing,
    F = lerp(...m.length, r) * (1 - 0.08 * Math.sin(Math.PI * r))
  return { m, r, S, E, A, F, W: [E[0] + F * Math.cos(A), E[1] + F * Math.sin(A)] }
}
/** The sleeve as a list of shapes with its end point and half width. */
export function sleeve({ m, S, E, W, flip }, style = 'short') {
  const [g, e, mid, w] = m.half,
    v = [E[0] - S[0], E[1] - S[1]],
    l = Math.hypot(...v),
    k = flip ? -1 : 1,
    side = [(-k * v[1]) / l, (k * v[0]) / l],
    T = m.seam,
    B = m.under
  const outer = [S[0] + (g + 1) * side[0], S[1] + (g + 1) * side[1]],
    q = [S[0] - k * m.inset[0] * g, S[1] - m.inset[1] * g]
  const cap = f`M${T[0]} ${T[1]}L${B[0]} ${B[1]}L${outer[0]} ${outer[1]}L${q[0]} ${q[1]}Q${(q[0] + T[0]) / 2 - k * 1.5} ${(q[1] + T[1]) / 2 - 2.2} ${T[0]} ${T[1]}Z`
  if (style === 'short') {
    const P = both(S, E, 0.62),
      end = lerp(g, e, 0.62) + 2.6
    return { shapes: [cap, limb(S, P, g + 1.8, end)], P, end, A: Math.atan2(v[1], v[0]) }
  }
  const t = style === 'rolled' ? 0.4 : 0.86,
    P = both(E, W, t),
    end = lerp(e, w, t) + (style === 'rolled' ? 2 : 1.8)
  return {
    shapes: [cap, limb(S, E, g + 2, e + 2.4), limb(E, P, e + 2.4, end, mid + 2.2)],
    P,
    end,
    A: Math.atan2(W[1] - E[1], W[0] - E[0]),
  }
}
export function cuff({ P, end, A }, style, color, line) {
  const w = style === 'rolled' ? 5.6 : style === 'long' ? 4.4 : 3.2,
    h = end + (style === 'rolled' ? 1.2 : 0.3)
  return f`<rect x="${P[0] - w / 2}" y="${P[1] - h}" width="${w}" height="${2 * h}" rx="2" transform="rotate(${(A * 180) / Math.PI} ${P[0]} ${P[1]})" fill="${color}" stroke="${line}" stroke-width=".95"/>`
}
/** The whole gesture, exactly as the app paints it. */
export function waving(sex, skin, item, r = 1, swing = 0, wrist = 0, sway = 0) {
  const j = joints(sex, r, swing),
    { m, S, E, W, A } = j,
    [g, e, mid, w] = m.half,
    o = lerp(0.86, 1, ease(0, 0, 0.58, 1, r)),
    h = A + 0.14 * r + wrist
  let out = union(
    [limb(S, E, g, e), limb(E, W, e, w, mid), ...hand(W, h, m.hand, o, sway)],
    skin.light,
    skin.shade,
    skin.line,
    { w: 0.6, box: [W[0] - 25, 0, S[0] + g, 0] },
  )
  const n = [Math.cos(h), Math.sin(h)],
    P = (x, y) =>
      f`${W[0] + x * m.hand * n[0] - y * m.hand * o * n[1]} ${W[1] + x * m.hand * n[1] + y * m.hand * o * n[0]}`
  if (r > 0.45)
    out += `<path d="M${P(8.5, 3.2)}Q${P(16, 7.8)} ${P(22, 1.8)}M${P(21.5, -7.5)}Q${P(24, -0.5)} ${P(23, 6.2)}" fill="none" stroke="${skin.line}" stroke-width="1.05" stroke-linecap="round" opacity="${0.42 * r}"/>`
  if (!item) return out
  const c = item.sleeveColor ?? '#8CB0D0',
    style = item.sleeveStyle ?? 'short',
    k = mix(c, '#000000', 0.26),
    sl = sleeve(j, style),
    T = m.seam,
    B = m.under,
    id = uid('w')
  out += f`<clipPath id="${id}"><path d="M-20 0H${T[0] - 3}V${T[1] + 2}L${B[0] - 3.5} ${B[1]}V840H-20Z"/></clipPath><g clip-path="url(#${id})" stroke="${k}" stroke-width="1.8" stroke-linejoin="round">${sl.shapes.map((d) => `<path d="${d}"/>`).join('')}</g><g fill="${c}">${sl.shapes.map((d) => `<path d="${d}"/>`).join('')}</g>`
  out += f`<path d="M${B[0] - 7.5} ${B[1] - 12}Q${B[0] - 3.5} ${B[1] - 14} ${B[0] - 2} ${B[1] - 19}" fill="none" stroke="${k}" stroke-width="1.05" stroke-linecap="round" opacity="${0.35 * r}"/>`
  if (style === 'rolled' || item.sleeveCuff) out += cuff(sl, style, item.sleeveCuff ?? mix(c, '#ffffff', 0.14), k)
  return out
}

/** A hanging arm or its sleeve as one soft outline from the armhole to `to` (0 shoulder, 1 elbow, 2 wrist).
 *  k: 1 for the arm at the left of the picture, -1 for the other one; grow: how far cloth stands off. */
export function outline({ S, E, W }, [g, e, mid, w], k, { T, B, grow = 0, to = 2, flare = 0 }) {
  const unit = (a, b) => {
      const l = Math.hypot(b[0] - a[0], b[1] - a[1])
      return [(b[0] - a[0]) / l, (b[1] - a[1]) / l]
    },
    d1 = unit(S, E),
    d2 = unit(E, W),
    out = (d) => [-d[1] * k, d[0] * k],
    n1 = out(d1),
    n2 = out(d2),
    bend = unit([0, 0], [n1[0] + n2[0], n1[1] + n2[1]])
  const at = (p, n, h) => [p[0] + n[0] * h, p[1] + n[1] * h],
    part = to > 1 ? to - 1 : to,
    P = to > 1 ? both(E, W, part) : both(S, E, part),
    n = to > 1 ? n2 : n1,
    end = (to > 1 ? lerp(e, w, part) : lerp(g, e, part)) + grow + flare
  const upper = lerp(g, e, 0.5) + grow,
    bulge = Math.max(mid, lerp(e, w, 0.4)) + grow
  // The line starts on the shoulder, so that it runs over the seam without a corner.
  const outer = [
    [T[0] + k * g * 1.05, T[1] - 1.6, 1],
    [T[0] + k * 1.5, T[1] - 1.4],
    at(at(S, n1, (g + grow) * 0.62), d1, -g * 0.66),
    at(at(S, n1, g + grow + 0.6), d1, g * 0.2),
    ...(to > 0.7 ? [at(both(S, E, 0.52), n1, upper)] : []),
    ...(to > 1 ? [at(E, bend, e + grow + 0.4), at(both(E, W, 0.28), n2, bulge)] : []),
  ]
  const inner = [
    ...(to > 1 ? [at(both(E, W, 0.26), n2, -bulge + 0.6), at(E, bend, -e - grow + 1.5)] : []),
    ...(to > 0.7 ? [at(both(S, E, 0.62), n1, -upper + 0.6)] : []),
    [...B, 1],
  ]
  return {
    d: shape([...outer, [...at(P, n, end), 1], [...at(P, n, -end), 1], ...inner]),
    P,
    end,
    A: Math.atan2(to > 1 ? d2[1] : d1[1], to > 1 ? d2[0] : d1[0]),
    shade: shape([
      [...at(at(S, n1, -k * g * 0.7), d1, -g * 1.5), 1],
      at(S, n1, -k * g * 0.28),
      at(both(S, E, 0.5), n1, -k * upper * 0.2),
      ...(to > 1 ? [at(E, bend, -k * e * 0.1), at(both(E, W, 0.4), n2, -k * bulge * 0.15)] : []),
      at(P, n, -k * end * 0.2),
      at(P, n, -k * end * 1.6),
      ...(to > 1 ? [at(E, bend, -k * e * 1.7)] : []),
      at(S, n1, -k * g * 1.8),
    ]),
    lit: shape([
      [...at(at(S, n1, k * g * 0.1), d1, -g * 0.7), 1],
      at(at(S, n1, k * g * 0.55), d1, g * 0.3),
      at(both(S, E, 0.5), n1, k * upper * 0.62),
      ...(to > 1 ? [at(E, bend, k * e * 0.55), at(both(E, W, 0.4), n2, k * bulge * 0.6)] : []),
      at(P, n, k * end * 0.4),
      ...(to > 1 ? [at(both(E, W, 0.4), n2, k * bulge * 0.2), at(E, bend, k * e * 0.1)] : []),
      at(both(S, E, 0.5), n1, k * upper * 0.16),
    ]),
  }
}
