// @ts-nocheck Drawings: nearly every value is a coordinate.
// Things worn over an outfit. Every coach can wear each of them; the app stretches the picture into the coach's own rectangle.
import { cloth, dark, f, light, lines, spot } from './kit.mjs'

const svg = (w, h, inner) =>
  `${f`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${w} ${h}" width="${w}" height="${h}">` + inner}</svg>`
function glasses(color, oval) {
  const lens = (x) =>
    oval
      ? f`M${x - 14} 10C${x - 14} 3 ${x - 8} 1.500 ${x} 1.500C${x + 8} 1.500 ${x + 14} 3 ${x + 14} 10C${x + 14} 16 ${x + 8} 18.500 ${x} 18.500C${x - 8} 18.500 ${x - 14} 16 ${x - 14} 10Z`
      : f`M${x - 14} 5C${x - 14} 2.500 ${x - 12} 1.800 ${x - 9} 1.800H${x + 9}C${x + 12} 1.800 ${x + 14} 2.500 ${x + 14} 5C${x + 14} 13 ${x + 11} 18.200 ${x + 3} 18.200H${x - 3}C${x - 11} 18.200 ${x - 14} 13 ${x - 14} 5Z`
  const both = lens(15.6) + lens(53.4),
    w = oval ? 1.5 : 2.4
  return svg(
    69,
    20,
    `<path d="${both}" fill="#ffffff" opacity=".1"/><path d="M8 15L17 3.500M12 16L20 5.500M46 15L55 3.500M50 16L58 5.500" stroke="#fff" stroke-width="1.200" stroke-linecap="round" opacity=".26"/><path d="M29.300 7.500Q34.500 4 39.700 7.500M1.800 6L.6 5.400M67.200 6L68.400 5.400" fill="none" stroke="${dark(color, 0.4)}" stroke-width="${w + 0.5}" stroke-linecap="round"/><path d="${both}" fill="none" stroke="${dark(color, 0.4)}" stroke-width="${w + 0.6}"/><path d="${both}M29.300 7.500Q34.500 4 39.700 7.500" fill="none" stroke="${color}" stroke-width="${w - 0.3}"/>` +
      lines('M5 4.200Q14 2 24 2.600M43 4.200Q52 2 62 2.600', light(color, 0.7), 0.7, 0.7),
  )
}
const chain = (w, h, color) => {
  const d = `M1.500 1C3 ${h * 0.5} ${w * 0.34} ${h * 0.74} ${w / 2} ${h * 0.78}C${w * 0.66} ${h * 0.74} ${w - 3} ${h * 0.5} ${w - 1.5} 1`
  return `<path d="${d}" fill="none" stroke="${dark(color, 0.45)}" stroke-width="1.500"/><path d="${d}" fill="none" stroke="${color}" stroke-width=".9" stroke-dasharray="1.600 .7"/>`
}
const star = (x, y, r) =>
  'M' +
  Array.from({ length: 10 }, (_, i) => {
    const a = Math.PI * (i / 5 - 0.5),
      k = i % 2 ? r * 0.5 : r
    return f`${x + k * Math.cos(a)} ${y + k * Math.sin(a)}`
  }).join('L') +
  'Z'
export const accessories = {
  'black-frames': { stage: true, draw: () => glasses('#2b2d34') },
  'blue-frames': { stage: true, draw: () => glasses('#3f6fc0') },
  'gold-oval-frames': { stage: true, draw: () => glasses('#d9a93f', true) },
  'black-ball-cap': {
    stage: true,
    draw: () =>
      svg(
        103,
        55,
        cloth('M8 41C7 17 25 3 51 2.500C77 3 96 17 95 41C80 35 66 33 51 33C37 33 22 35 8 41Z', '#343842', {
          box: [8, 0, 96, 0],
          deep: 0.5,
          line: '#15171c',
          inside: spot('M16 34C18 18 30 8 46 6C34 12 26 22 25 33Z', '#8d95a6', 0.35),
        }) +
          lines('M51 3C49 12 49 22 50 33M50 4C34 9 25 20 23 35M52 4C68 9 78 20 80 35', '#15171c', 1, 0.7) +
          '<ellipse cx="51" cy="2.800" rx="5" ry="2" fill="#343842" stroke="#15171c" stroke-width=".9"/>' +
          cloth(
            'M8 41C22 34.500 37 32.500 51 32.500C66 32.500 80 34.500 95 41C99 46 101 51 100 53.500C84 45 68 42.500 51 42.500C35 42.500 19 45 3 53.500C2 51 4 46 8 41Z',
            '#2a2d36',
            {
              box: [3, 0, 100, 0],
              deep: 0.5,
              line: '#15171c',
              inside: spot('M12 42C30 36 44 35.500 56 35.500C44 38 26 40 10 47Z', '#8d95a6', 0.3),
            },
          ) +
          '<path d="M42 20.500H61M51.500 11V30" stroke="#e0a832" stroke-width="1.500" stroke-linecap="round"/><circle cx="51.500" cy="20.500" r="5.400" fill="#f6f3ea"/><circle cx="50" cy="18.800" r="1.700" fill="#fff"/>',
      ),
  },
  'chestnut-fedora': {
    draw: () =>
      svg(
        90,
        49,
        cloth(
          'M.8 38C12 31 28 30 45 30C62 30 78 31 89.200 38C89 44 74 48.300 45 48.300C16 48.300 1 44 .8 38Z',
          '#8a5736',
          {
            box: [2, 0, 88, 0],
            deep: 0.34,
            inside: spot('M6 39C18 33 32 32 46 32C36 34 22 37 13 43Z', '#d9a273', 0.35),
          },
        ) +
          cloth(
            'M10.500 38C10 24 12 10 22 4C30 -.5 40 3.500 45 4.500C50 3.500 60 -.5 68 4C78 10 80 24 79.500 38C68 43 22 43 10.500 38Z',
            '#9a6440',
            {
              box: [11, 0, 80, 0],
              deep: 0.36,
              inside:
                spot(
                  'M45 5C43 14 39 19 30 22C35 13 35 8 33 3ZM45 5C47 14 53 20 62 22C55 13 54 8 57 3Z',
                  '#3d2213',
                  0.26,
                ) + spot('M17 30C16 19 19 10 25 6.500C22 14 22 22 23 31Z', '#e0ab7c', 0.4),
            },
          ) +
          cloth('M10.300 28C22 33.500 68 33.500 79.700 28L80 38C68 43.500 22 43.500 10 38Z', '#40271a', {
            box: [11, 0, 80, 0],
          }) +
          '<path d="M67 30.500L76 25L75.500 38.500L67.500 40.500Z" fill="#5f3a27" stroke="#2a1710" stroke-width=".7"/>',
      ),
  },
  'ivory-scarf': {
    draw: () => {
      const c = '#f2e8d4',
        l = '#a5927a'
      return svg(
        70,
        32,
        cloth(
          'M11 1C4 4 .8 10 3 16C9 27 23 31 36 31C50 31 62 26 67 16C69.500 10 66 4 59 1C55 10 46 14 35 14C24 14 15 10 11 1Z',
          c,
          {
            box: [4, 0, 68, 0],
            line: l,
            deep: 0.16,
            inside:
              spot('M4 12C14 21 27 24 38 23C30 27 16 26 6 19ZM64 8C58 17 46 21 34 19C44 25 58 22 67 13Z', l, 0.28) +
              lines(
                'M6 8C14 18 27 20.500 40 19C52 17 60 12 64 6M9 21C18 25 30 26 42 24C52 22 60 18 66 13M22 29C34 30 48 28 58 22',
                l,
                1,
                0.55,
              ),
          },
        ) +
          cloth(
            'M41 14C47 12.500 53 15 55 19C57 24 57 28 56 31.200L45 31.500C45.500 27 44 22 40 19C38.500 17 39 15 41 14Z',
            light(c, 0.3),
            {
              box: [40, 0, 60, 0],
              line: l,
              deep: 0.1,
              inside: lines('M45 17C48 21 49.500 26 49.500 32M50 17C53 21 53 26 53 32', l, 0.9, 0.5),
            },
          ),
      )
    },
  },
  'blue-pendant': {
    draw: () =>
      svg(
        32,
        46,
        chain(32, 46, '#e6c46c') +
          '<path d="M16 33.500L21.500 38L16 45.200L10.500 38Z" fill="#3f7fd6" stroke="#1f3f78" stroke-width=".9" stroke-linejoin="round"/><path d="M16 33.500L18.500 38L16 45.200L13.500 38Z" fill="#8fc0ff"/><path d="M12.500 36.800L16 34.200" stroke="#fff" stroke-width=".9" stroke-linecap="round"/>',
      ),
  },
  'pearl-necklace': {
    draw: () =>
      svg(
        36,
        38,
        `<defs><radialGradient id="p" cx=".35" cy=".3" r=".8"><stop stop-color="#fff"/><stop offset=".6" stop-color="#f3ece2"/><stop offset="1" stop-color="#bfb2a6"/></radialGradient></defs>` +
          Array.from({ length: 17 }, (_, i) => {
            const t = Math.PI * (i / 16),
              s = 1.55 + Math.sin(t) * 1
            return f`<circle cx="${18 - 15.6 * Math.cos(t) ** 1 * (0.98 + 0.02)}" cy="${3 + 31 * Math.sin(t) ** 0.86}" r="${s}" fill="url(#p)" stroke="#9b8b80" stroke-width=".5"/>`
          }).join(''),
      ),
  },
  'star-pendant': {
    draw: () =>
      svg(
        32,
        43,
        chain(32, 41, '#d8dde6') +
          `<path d="${star(16, 36, 6.6)}" fill="#ffd76a" stroke="#93620f" stroke-width=".9" stroke-linejoin="round"/><circle cx="14.600" cy="34.400" r="1.200" fill="#fff"/>`,
      ),
  },
  'enamel-pin': {
    draw: () =>
      svg(
        31,
        31,
        '<circle cx="15.500" cy="15.800" r="13.500" fill="#93620f"/><circle cx="15.500" cy="15.200" r="13.300" fill="#f0c255"/><circle cx="15.500" cy="15.200" r="10.800" fill="#e9b874"/><path d="M5 11.500H26M5 19H26M11.800 5V25.500M19.200 5V25.500" stroke="#6b4a26" stroke-width=".9"/><circle cx="11.800" cy="11.500" r="3.900" fill="#22252b"/><circle cx="19.200" cy="11.500" r="3.900" fill="#fbf8f0" stroke="#b9ad97" stroke-width=".5"/><circle cx="19.200" cy="19" r="3.900" fill="#22252b"/><path d="M4.500 10A12 12 0 0 1 13 3.600" fill="none" stroke="#fff" stroke-width="1.600" stroke-linecap="round" opacity=".8"/>',
      ),
  },
  'ribbon-brooch': {
    draw: () =>
      svg(
        31,
        31,
        cloth('M12 17L6 30L11 27.500L14 30.500L17 19Z', '#b9485c', { box: [6, 0, 18, 0] }) +
          cloth('M19 17L25 30L20 27.500L17 30.500L14 19Z', '#b9485c', { box: [13, 0, 26, 0] }) +
          cloth(
            'M15.500 11C10 3 1.500 3 1.500 10.500C1.500 18 10 19 15.500 13C21 19 29.500 18 29.500 10.500C29.500 3 21 3 15.500 11Z',
            '#d96a7c',
            { box: [1, 0, 30, 0], inside: lines('M5 8C8 10 11 11 14 12M26 8C23 10 20 11 17 12', '#8e3145', 1, 0.6) },
          ) +
          '<circle cx="15.500" cy="12" r="3.800" fill="#f7f4ec" stroke="#a9863f" stroke-width="1.200"/><circle cx="14.400" cy="10.900" r="1.100" fill="#fff"/>',
      ),
  },
}
