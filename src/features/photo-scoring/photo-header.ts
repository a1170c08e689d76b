export type PhotoImageDecodeFailureCode =
  | 'corruptHeader'
  | 'unsupportedFormat'
  | 'encodedTooLarge'
  | 'tooManyPixels'
  | 'decoderFailure'
  | 'invalidDecodedOutput'

/** A photo that can't be shown. */
export class PhotoImageDecodeFailure extends Error {
  override name = 'PhotoImageDecodeFailure'
  constructor(readonly code: PhotoImageDecodeFailureCode) {
    super(code)
  }
}

export interface PhotoSize {
  readonly width: number
  readonly height: number
}

const pngMark = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
const frames = [0xc0, 0xc1, 0xc2, 0xc3, 0xc5, 0xc6, 0xc7, 0xc9, 0xca, 0xcb, 0xcd, 0xce, 0xcf]

/** The size that a PNG or JPEG tells of itself, so that nobody unpacks one that is too large. Other formats tell none. */
export function readPhotoHeader(bytes: Uint8Array): PhotoSize | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const isPng = bytes.length >= 24 && pngMark.every((byte, index) => bytes[index] === byte)
  if (isPng) return soundSize({ width: view.getUint32(16), height: view.getUint32(20) })
  const isJpeg = bytes.length >= 4 && view.getUint16(0) === 0xffd8
  return isJpeg ? soundSize(readFrame(bytes, view)) : undefined
}

function soundSize(size: PhotoSize | undefined): PhotoSize {
  if (!size || size.width < 1 || size.height < 1) throw new PhotoImageDecodeFailure('corruptHeader')
  return size
}

/** Walks through the segments before the picture itself; the last one that tells a size counts. */
function readFrame(bytes: Uint8Array, view: DataView): PhotoSize | undefined {
  let size: PhotoSize | undefined
  let at = 2
  while (at + 4 <= bytes.length) {
    while (at < bytes.length && bytes[at] !== 0xff) at++
    while (bytes[at] === 0xff) at++
    const marker = bytes[at]
    if (marker === undefined || marker === 0xd9 || marker === 0xda) break
    if (marker === 0x01 || marker === 0xd8) {
      at++
      continue
    }
    if (at + 3 > bytes.length) break
    const length = view.getUint16(at + 1)
    if (length < 2 || at + 1 + length > bytes.length) throw new PhotoImageDecodeFailure('corruptHeader')
    if (frames.includes(marker) && length > 6) {
      size = { height: view.getUint16(at + 4), width: view.getUint16(at + 6) }
    }
    at += 1 + length
  }
  return size
}
