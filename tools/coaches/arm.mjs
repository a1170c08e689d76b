// @ts-nocheck Drawings: nearly every value is a coordinate.
// The coaches' arms, and the sleeves that follow them.
import { shape } from './kit.mjs'

const frames = {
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
/** Joints of the arm at a raise r from 0 (hanging) to 1 (waving). */
export function joints(sex, r = 0, swing = 0) {
  const m = frames[sex],
    S = both(...m.shoulder, r),
    E = both(...m.elbow, r),
    A = lerp(...m.angle, r) + swing,
    F = lerp(...m.length, r) * (1 - 0.08 * Math.sin(Math.PI * r))
  return { m, r, S, E, A, F, W: [E[0] + F * Math.cos(A), E[1] + F * Math.sin(A)] }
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
