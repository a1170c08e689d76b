import zlib from 'node:zlib'

/** @param {string} name */
function chunk(name, data = Buffer.alloc(0)) {
  const named = Buffer.concat([Buffer.from(name), data])
  const ends = Buffer.alloc(8)
  ends.writeUInt32BE(data.length, 0)
  ends.writeUInt32BE(zlib.crc32(named), 4)
  return Buffer.concat([ends.subarray(0, 4), named, ends.subarray(4)])
}

/**
 * A picture of at most 256 colours, each as red, green, blue and how solid it is.
 * Each row begins with a zero, then names the colour of every pixel by its number.
 *
 * @param {number} width
 * @param {number} height
 * @param {readonly (readonly number[])[]} colors
 * @param {Buffer} rows
 */
export function palettePng(width, height, colors, rows) {
  const clear = colors
    .slice(0, 1 + colors.findLastIndex(([, , , solid = 255]) => solid < 255))
    .map(([, , , solid = 255]) => solid)
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  head.set([8, 3, 0, 0, 0], 8)
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', head),
    chunk('PLTE', Buffer.from(colors.flatMap((color) => color.slice(0, 3)))),
    ...(clear.length ? [chunk('tRNS', Buffer.from(clear))] : []),
    chunk('IDAT', zlib.deflateSync(rows, { level: 9, memLevel: 9 })),
    chunk('IEND'),
  ])
}
