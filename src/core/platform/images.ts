import { provider } from '../container.ts'
import { ChannelUnavailable, nativeChannelsProvider } from './channels.ts'

export interface ImageWish {
  readonly source: 'camera' | 'gallery'
  /** Larger pictures are made to fit into a square of this many pixels. */
  readonly mostPixels?: number
}

export interface ImagePicker {
  /** Undefined when the person picks none. */
  pick(wish: ImageWish): Promise<File | undefined>
  /** The picture of somebody who was picking one when the system closed the app. */
  recover?(): Promise<File | undefined>
}

const refusals = ['camera_access_denied', 'camera_access_denied_without_prompt']

/** The person has not let the app use the camera. */
export function isCameraAccessFailure(error: unknown, source: ImageWish['source'] | undefined): boolean {
  const { code, message } = Object(error)
  const reason = `${code ?? message}`.toLowerCase()
  return source === 'camera' && (refusals.includes(reason) || /camera.*permission|permission.*camera/s.test(reason))
}

const quality = 0.85

const browserImagePicker: ImagePicker = {
  async pick({ source, mostPixels }) {
    const file = await askForFile(source)
    return file && mostPixels ? fitInto(file, mostPixels) : file
  },
}

function askForFile(source: ImageWish['source']): Promise<File | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  if (source === 'camera') input.capture = 'environment'
  // In Safari one that is part of no page may be gone before the person has chosen, and the picture with it.
  input.hidden = true
  document.body.append(input)
  const choice = new Promise<File | undefined>((resolve) => {
    input.onchange = () => resolve(input.files?.[0])
    input.oncancel = () => resolve(undefined)
    input.click()
  })
  return choice.finally(() => input.remove())
}

/** Keeps what already fits and what cannot be drawn anew: a moving picture, or a format that the browser lacks. */
async function fitInto(file: File, mostPixels: number): Promise<File> {
  const picture = file.type === 'image/gif' ? undefined : await createImageBitmap(file).catch(() => undefined)
  if (!picture) return file
  const scale = Math.min(1, mostPixels / Math.max(picture.width, picture.height))
  if (scale === 1) {
    picture.close()
    return file
  }
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.width * scale)
  canvas.height = Math.round(picture.height * scale)
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const type = file.type === 'image/png' ? file.type : 'image/jpeg'
  const smaller = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
  return smaller ? new File([smaller], file.name, { type }) : file
}

export const imagePickerProvider = provider<ImagePicker>((get) => {
  const phone = get(nativeChannelsProvider).channel('net.kaloran.app/photo_image_codec')
  return {
    async pick(wish) {
      // A web view just shows a dark picture where the camera is not allowed.
      if (wish.source === 'camera') {
        await phone.invoke('checkCamera').catch((error) => {
          if (!(error instanceof ChannelUnavailable)) throw error
        })
      }
      return browserImagePicker.pick(wish)
    },
  }
})
