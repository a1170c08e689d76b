import { provider } from '#core/container.ts'
import { nativeChannelsProvider } from '#core/platform/channels.ts'
import { type BoardQuad, firstQuad, type PhotoImageSize } from './board-quad.ts'
import { type DecodeOnPhone, decodeOnPhone } from './phone-photos.ts'
import { PhotoImageDecodeFailure, readPhotoHeader } from './photo-header.ts'

/** A photo that stands upright, small enough to be shown, with the board's corners on it. */
export interface LoadedBoardPhoto extends PhotoImageSize {
  readonly picture: Blob
  readonly quad: BoardQuad
}

const maxEncodedPhotoBytes = 20 * 2 ** 20
const maxPhotoPixels = 25_000_000
const maxDecodedLongEdge = 2048

export type LoadBoardPhoto = (file: File) => Promise<LoadedBoardPhoto>

/** Reads a photo in memory: no copy of it is ever written anywhere. */
const loadBoardPhoto =
  (decode: DecodeOnPhone): LoadBoardPhoto =>
  async (file) => {
    if (file.size < 1 || file.size > maxEncodedPhotoBytes) throw new PhotoImageDecodeFailure('encodedTooLarge')
    const bytes = new Uint8Array(await file.arrayBuffer())
    const size = readPhotoHeader(bytes)
    refuseHuge(size)
    const known = size ? file : ((await decode(bytes, maxDecodedLongEdge, refuseHuge)) ?? file)
    // The browser turns it as the camera was held.
    const bitmap = await createImageBitmap(known, { imageOrientation: 'from-image' }).catch(() => {
      throw new PhotoImageDecodeFailure('decoderFailure')
    })
    try {
      refuseHuge(bitmap)
      const scale = Math.min(1, maxDecodedLongEdge / Math.max(bitmap.width, bitmap.height))
      const size = { width: Math.round(bitmap.width * scale), height: Math.round(bitmap.height * scale) }
      return { ...size, picture: await draw(bitmap, size), quad: firstQuad(size) }
    } finally {
      bitmap.close()
    }
  }

function refuseHuge(size: PhotoImageSize | undefined) {
  if (size && size.width * size.height > maxPhotoPixels) throw new PhotoImageDecodeFailure('tooManyPixels')
}

async function draw(bitmap: ImageBitmap, size: PhotoImageSize): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), size)
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0, size.width, size.height)
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.9))
  if (!picture) throw new PhotoImageDecodeFailure('decoderFailure')
  return picture
}

export const loadBoardPhotoProvider = provider((get) =>
  loadBoardPhoto(decodeOnPhone(get(nativeChannelsProvider).channel('net.kaloran.app/photo_image_codec'))),
)
