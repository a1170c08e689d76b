// @ts-nocheck Drawings: nearly every value is a coordinate.
// Garments worn above the waist.
import { sexOf } from './body.mjs'
import { edge, fold, lean, top, trunk } from './cut.mjs'
import { cloth, curve, dark, f, light, lines, pale, spot } from './kit.mjs'
import { buttons, collars, crew, flat, lowEdge, ribHem, shirtCollar, twice } from './trims.mjs'

export function sweater(coach, { color, neck = 'crew', hem = 394, cables = true, ...o }) {
  const sex = sexOf[coach],
    male = sex === 'male',
    cut = { hem, ease: [10, 3], neck: neck === 'high' ? 'high' : neck },
    line = dark(color, 0.4),
    t = trunk(sex, cut),
    y0 = male ? 188 : 218
  const rope = (x) => {
    let a = `M${x - 4} ${y0}`,
      b = `M${x + 4} ${y0}`
    for (let y = y0, i = 0; y < hem - 22; y += 12, i++) {
      a += `q${i % 2 ? -8 : 8} 6 ${i % 2 ? -8 : 8} 12`
      b += `q${i % 2 ? 8 : -8} 6 ${i % 2 ? 8 : -8} 12`
    }
    return (
      lines(a + b, line, 1, 0.34) + lines(`M${x - 9} ${y0}V${hem - 14}M${x + 9} ${y0}V${hem - 14}`, line, 0.9, 0.24)
    )
  }
  const collar =
    neck === 'high'
      ? `<path d="${collars[sex].high}" fill="${light(color, 0.14)}" stroke="${line}" stroke-width="1.100"/>` +
        lines(
          male
            ? 'M262 160l-4 8M272 163l-2 10M285 164v10M298 163l2 10M308 160l4 8'
            : 'M271 190l-4 8M278 193l-2 9M285 194v9M292 193l2 9M299 190l4 8',
          line,
          0.8,
          0.4,
        )
      : neck === 'low'
        ? lowEdge(sex, color, line)
        : crew(sex, color, line)
  return top(coach, {
    color,
    cuff: light(color, 0.2),
    knit: true,
    ...cut,
    inside: cables ? rope(266) + rope(304) : '',
    over: ribHem(t, hem, 11, color, line) + collar,
    ...o,
  })
}
export function tee(coach, { color, neck = 'crew', hem, print = '', style = 'short', ...o }) {
  const sex = sexOf[coach],
    line = dark(color, 0.4),
    cut = { hem: hem ?? (sex === 'male' ? 410 : 392), ease: [8, 3], neck }
  return top(coach, {
    color,
    sleeve: style,
    ...cut,
    over:
      print +
      (neck === 'low' ? lowEdge(sex, color, line) : crew(sex, color, line)) +
      lines(
        f`M${trunk(sex, cut).l + 2} ${cut.hem - 1}Q${272} ${cut.hem + 6} ${trunk(sex, cut).r - 2} ${cut.hem - 8}`,
        line,
        0.9,
        0.45,
      ),
    ...o,
  })
}
/** A shirt with a collar. tucked: it ends under the waistband. */
export function shirt(
  coach,
  {
    color,
    trim,
    dots = trim ?? light(color, 0.5),
    style = 'rolled',
    hem,
    polo,
    pocket,
    tucked = true,
    band,
    inside = '',
    ...o
  },
) {
  const sex = sexOf[coach],
    male = sex === 'male',
    line = dark(color, pale(color) ? 0.36 : 0.48),
    end = hem ?? (male ? 377 : 359),
    y0 = male ? 186 : 216,
    stop = polo ? y0 + 56 : end + 4
  const mid = f`M281 ${y0 - 4}V${stop}${polo ? 'H290' : 'M290 '}${polo ? '' : y0 - 2}V${polo ? y0 - 2 : stop}`,
    dotted = []
  for (let y = y0 + 13; y < stop - 6; y += polo ? 17 : 29) dotted.push([285.5, y])
  const chest = pocket
    ? f`<path d="M303 ${y0 + 34}h24v22l-12 6l-12 -6z" fill="${dark(color, 0.05)}" stroke="${line}" stroke-width="1" stroke-linejoin="round"/>` +
      lines(f`M303 ${y0 + 40}h24`, line, 0.9, 0.6)
    : ''
  const blouse = tucked
    ? spot(
        fold(
          [
            [252, end - 3],
            [256, end - 20],
            [262, end - 34],
          ],
          4,
        ) +
          fold(
            [
              [274, end - 2],
              [275, end - 14],
              [279, end - 24],
            ],
            3.4,
          ) +
          fold(
            [
              [306, end - 2],
              [304, end - 16],
              [299, end - 28],
            ],
            4,
          ) +
          fold(
            [
              [326, end - 3],
              [323, end - 18],
              [316, end - 32],
            ],
            4,
          ),
        line,
        0.34,
      )
    : ''
  return top(coach, {
    color,
    sleeve: style,
    cuff: band,
    hem: end,
    ease: tucked ? [9, 1] : [9, 4],
    dip: tucked ? 4 : 8,
    neck: 'shirt',
    inside: inside + blouse,
    over:
      lines(mid, line, 1, 0.75) +
      buttons(dotted, dots) +
      chest +
      shirtCollar(sex, light(color, pale(color) ? 0.4 : 0.14), line) +
      (trim
        ? lines(
            male ? 'M250.500 170.500L265 187M319.500 170.500L305 187' : 'M259 203.500L269 216M311 203.500L301 216',
            trim,
            1.5,
            0.8,
          )
        : ''),
    ...o,
  })
}
/** A jacket over something. shut: height of the button that closes it; without it the fronts hang open. */
export function jacket(
  coach,
  {
    color,
    inner,
    hem,
    shut,
    gap = 12,
    lapel = 'notch',
    facing = color,
    dots = '#d9b45b',
    pockets = true,
    crest = '',
    style = 'long',
    band,
    ribbed,
    seams,
    ...o
  },
) {
  const sex = sexOf[coach],
    male = sex === 'male',
    line = dark(color, pale(color) ? 0.38 : 0.52),
    end = hem ?? (male ? 424 : 412),
    cut = { hem: end, ease: [9, 5], neck: 'crew' },
    t = trunk(sex, cut),
    y0 = male ? 163 : 193.5,
    n0 = male ? 256 : 264,
    n1 = male ? 314 : 306
  const edgeL = shut
    ? [
        [286 - gap, end + 5, 1],
        [288, shut + 26],
        [289, shut, 1],
        [276, (shut + y0) / 2],
        [n0, y0, 1],
      ]
    : [
        [281 - gap, end + 4, 1],
        [279 - gap * 0.9, (end + y0) / 2 + 30],
        [274 - gap * 0.4, y0 + 54],
        [n0, y0, 1],
      ]
  const edgeR = shut
    ? [
        [n1, y0, 1],
        [296, (shut + y0) / 2],
        [285, shut, 1],
        [286, shut + 26],
        [290 + gap, end + 5, 1],
      ]
    : [
        [n1, y0, 1],
        [298 + gap * 0.4, y0 + 54],
        [293 + gap * 0.9, (end + y0) / 2 + 30],
        [292 + gap, end + 4, 1],
      ]
  const L = `${f`${t.from}Q${(t.l + 285) / 2} ${end + 7} ${edgeL[0][0]} ${edgeL[0][1]}` + curve(edgeL, { move: false })}Z`
  const R =
    f`M${t.r} ${end - lean}` +
    t.to +
    curve(edgeR, { move: false }) +
    f`Q${(t.r + 285) / 2} ${end + 7} ${t.r} ${end - lean}Z`
  const under =
    inner.svg +
    spot(
      shut
        ? f`M${n0 + 4} ${y0}L284 ${shut}L${n1 - 2} ${y0}L${n1 - 8} ${y0 + 10}L288 ${shut - 26}L${n0 + 12} ${y0 + 8}Z`
        : curve([
            [n0, y0],
            [276 - gap * 0.4, y0 + 54],
            [281 - gap * 0.9, (end + y0) / 2 + 30],
            [284 - gap, end],
          ]) +
            f`L${291 - gap} ${end}` +
            curve(
              [
                [288 - gap * 0.9, (end + y0) / 2 + 30],
                [283 - gap * 0.4, y0 + 54],
                [n0 + 7, y0],
              ],
              { move: false },
            ) +
            'Z',
      '#1c1420',
      0.2,
    )
  const b = shut ?? (male ? 300 : 308),
    fx = dark(facing, 0),
    fl = dark(facing, pale(facing) ? 0.38 : 0.52)
  let over = ''
  if (lapel === 'notch')
    over += male
      ? twice(
          [
            [261, 168, 1],
            [254, 187, 1],
            [234, 193, 1],
            [239, 214, 1],
            [258, (b + 214) / 2 + 6],
            [shut ? 287 : 274 - gap * 0.5, b, 1],
            [270, (b + 190) / 2],
          ],
          fx,
          fl,
        ) + twice('259,155! 247,166! 242,190! 254,187! 264,171!', fx, fl)
      : twice(
          [
            [267, 203, 1],
            [260, 216, 1],
            [244, 220, 1],
            [247, 239, 1],
            [262, (b + 239) / 2 + 4],
            [shut ? 287 : 274 - gap * 0.5, b, 1],
            [273, (b + 214) / 2],
          ],
          fx,
          fl,
        ) + twice('264,189! 254,199! 250,219! 260,216! 269,205!', fx, fl)
  if (lapel === 'shawl')
    over += male
      ? twice(
          [
            [260, 156, 1],
            [246, 168],
            [238, 200],
            [250, 250],
            [shut ? 287 : 270, b, 1],
            [268, 226],
            [264, 172],
          ],
          fx,
          fl,
        )
      : twice(
          [
            [264, 190, 1],
            [253, 202],
            [247, 228],
            [256, 268],
            [shut ? 287 : 270, b, 1],
            [272, 246],
            [268, 205],
          ],
          fx,
          fl,
        )
  if (lapel === 'band')
    over +=
      lines(curve(edgeL), line, 8, 1) +
      lines(curve(edgeL), light(color, 0.16), 6, 1) +
      lines(curve(edgeR), line, 8, 1) +
      lines(curve(edgeR), dark(light(color, 0.16), 0.08), 6, 1)
  const [lx, rx] = [t.l + 14, t.r - 14],
    py = end - (male ? 46 : 40)
  if (pockets)
    over +=
      cloth(f`M${lx} ${py}L${lx + 29} ${py + 4}V${py + 11}L${lx} ${py + 7}Z`, color, { line }) +
      cloth(f`M${rx} ${py}L${rx - 29} ${py + 4}V${py + 11}L${rx} ${py + 7}Z`, dark(color, 0.12), { line })
  if (seams)
    over += lines(
      f`M${edge(sex, 280)[0] + 18} ${male ? 250 : 268}C${edge(sex, 330)[0] + 22} 320 ${edge(sex, 330)[0] + 20} 350 ${t.l + 22} ${end + 2}M${edge(sex, 280)[1] - 18} ${male ? 252 : 270}C${edge(sex, 330)[1] - 22} 320 ${edge(sex, 330)[1] - 20} 350 ${t.r - 22} ${end + 2}`,
      line,
      1,
      0.55,
    )
  if (shut) over += buttons([[288, shut + 2], ...(male ? [[289, shut + 32]] : [[289, shut + 26]])], dots, 3)
  if (ribbed)
    over +=
      ribHem({ l: t.l, r: edgeL[0][0] + 1 }, end + 2, 12, color, line, 1, 1, -2) +
      ribHem({ l: edgeR.at(-1)[0] - 1, r: t.r }, end + 2, 12, color, line, 1, 2, 5)
  const made = top(coach, {
    color,
    sleeve: style,
    cuff: band,
    knit: ribbed,
    ...cut,
    panels: [L, R],
    under,
    over: over + crest + (inner.collar ?? ''),
    ...o,
  })
  return made
}
/** What shows under a jacket: a shirt with tie, a blouse or a plain top. */
export function inner(coach, { color, neck = 'crew', tie, bow, hem }) {
  const sex = sexOf[coach],
    male = sex === 'male',
    line = dark(color, 0.3),
    t = trunk(sex, { hem: hem ?? (male ? 377 : 359), ease: [2, 0], neck }),
    y = male ? 184 : 215
  const knot = tie
    ? cloth(
        flat([
          [279, y],
          [291, y],
          [289, y + 12],
          [281, y + 12],
        ]),
        tie,
        { line: dark(tie, 0.5) },
      ) +
      cloth(
        flat([
          [281, y + 12],
          [289, y + 12],
          [295, y + 108],
          [286, y + 122],
          [277, y + 108],
        ]),
        tie,
        {
          line: dark(tie, 0.5),
          inside: lines(
            `M274 ${y + 34}l24 -12M274 ${y + 54}l24 -12M274 ${y + 74}l24 -12M274 ${y + 94}l24 -12`,
            light(tie, 0.6),
            1.6,
            0.5,
          ),
        },
      )
    : ''
  const ribbon = bow
    ? cloth(
        f`M285 ${y + 3}C276 ${y - 7} 266 ${y - 5} 266 ${y + 3}C266 ${y + 11} 276 ${y + 12} 285 ${y + 5}C294 ${y + 12} 304 ${y + 11} 304 ${y + 3}C304 ${y - 5} 294 ${y - 7} 285 ${y + 3}Z`,
        bow,
        { line: dark(bow, 0.5) },
      ) + cloth(f`M281.500 ${y - 1}h7v9h-7z`, bow, { line: dark(bow, 0.5) })
    : ''
  return {
    svg:
      cloth(t.d, color, { line, deep: 0.1 }) +
      (neck === 'crew' ? crew(sex, color, line) : neck === 'low' ? lowEdge(sex, color, line) : '') +
      (neck === 'shirt'
        ? lines(f`M285 ${y}V384`, line, 1, 0.7) +
          buttons(
            [
              [288.5, y + 30],
              [288.5, y + 58],
              [288.5, y + 86],
            ],
            '#ffffff',
            1.8,
          )
        : '') +
      knot,
    collar: neck === 'shirt' ? shirtCollar(sex, '#ffffff', line) + ribbon : ribbon,
  }
}
