import { base64Of } from '#core/base64.ts'
import { jsonMapOrEmpty } from '#core/json.ts'
import { ChannelUnavailable, type NativeChannel } from '#core/platform/channels.ts'
import { PhotoImageDecodeFailure, type PhotoSize } from './photo-header.ts'

const isEdge = (value: unknown, most: number): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= most

/** Undefined where no phone is there to do it. `refuse` is told the size before anything is unpacked. */
export type DecodeOnPhone = (
  photo: Uint8Array,
  longestEdge: number,
  refuse: (size: PhotoSize) => void,
) => Promise<Blob | undefined>

/** Has a phone make a photo of a format that web views lack into an upright one that they know. */
export const decodeOnPhone =
  (channel: NativeChannel): DecodeOnPhone =>
  async (photo, longestEdge, refuse) => {
    const base64 = base64Of(photo)
    try {
      const { format, width, height } = jsonMapOrEmpty(await channel.invoke('inspect', { base64 }))
      if (!['JPEG', 'PNG', 'HEIC'].includes(String(format))) throw new PhotoImageDecodeFailure('unsupportedFormat')
      if (!isEdge(width, Number.MAX_SAFE_INTEGER) || !isEdge(height, Number.MAX_SAFE_INTEGER)) {
        throw new PhotoImageDecodeFailure('corruptHeader')
      }
      refuse({ width, height })
      const decoded = jsonMapOrEmpty(await channel.invoke('decode', { base64, maximumLongEdge: longestEdge }))
      const { base64: upright, orientationNormalized } = decoded
      const isSound = isEdge(decoded.width, longestEdge) && isEdge(decoded.height, longestEdge)
      if (!isSound || orientationNormalized !== true || typeof upright !== 'string' || !upright) {
        throw new PhotoImageDecodeFailure('invalidDecodedOutput')
      }
      const bytes = Uint8Array.from(atob(upright), (character) => character.charCodeAt(0))
      return new Blob([bytes], { type: 'image/jpeg' })
    } catch (error) {
      if (error instanceof ChannelUnavailable) return undefined
      throw error instanceof PhotoImageDecodeFailure ? error : new PhotoImageDecodeFailure('decoderFailure')
    }
  }
