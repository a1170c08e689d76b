import { expect, it, vi } from 'vitest'
import { ChannelFailure } from '#core/platform/channels.ts'
import { isCameraAccessFailure } from '#core/platform/images.ts'
import type { LoadedBoardPhoto } from './board-photo.ts'
import { type BoardQuad, dragCorner, firstQuad, fitPhotoToView, isConvex, isQuadUsable } from './board-quad.ts'
import { decodeOnPhone } from './phone-photos.ts'
import { PhotoImageDecodeFailure, type PhotoSize, readPhotoHeader } from './photo-header.ts'
import { type PhotoQuota, PhotoScoring } from './photo-scoring.ts'

const quadOf = (...corners: readonly (readonly [number, number])[]) =>
  corners.map(([x, y]) => ({ x, y })) as unknown as BoardQuad
const photo = { width: 1000, height: 800 }

it('takes only outlines that could be a board', () => {
  expect(isConvex(quadOf([0, 0], [9, 0], [9, 9], [0, 9]))).toBe(true)
  expect(isConvex(quadOf([0, 0], [0, 9], [9, 9], [9, 0]))).toBe(true)
  expect(isConvex(quadOf([0, 0], [9, 9], [9, 0], [0, 9]))).toBe(false)
  expect(isConvex(quadOf([0, 0], [5, 0], [9, 0], [0, 9]))).toBe(false)
  expect(isQuadUsable(photo, firstQuad(photo))).toBe(true)
  expect(isQuadUsable(photo, quadOf([0, 0], [100, 0], [100, 100], [0, 100]))).toBe(false)
  expect(isQuadUsable(photo, quadOf([0, 0], [1000, 0], [1000, 31.9], [0, 800]))).toBe(false)
  expect(isQuadUsable(photo, quadOf([0, 0], [1000.1, 0], [1000, 800], [0, 800]))).toBe(false)
})

it('stops a corner at the edge, and before it would break the outline', () => {
  const quad = firstQuad(photo)
  expect(dragCorner(quad, 0, { x: -900, y: 10 }, photo)[0]).toEqual({ x: 0, y: 50 })
  expect(dragCorner(quad, 0, { x: 900, y: 700 }, photo)).toBe(quad)
  const { toView, ...fit } = fitPhotoToView({ width: 500, height: 500 }, { width: 2000, height: 1000 })
  expect([fit, toView({ x: 2000, y: 1000 })]).toEqual([
    { scale: 0.25, left: 0, top: 125 },
    { x: 500, y: 375 },
  ])
})

const jpeg = (...segments: readonly (readonly number[])[]) => Uint8Array.from([0xff, 0xd8, ...segments.flat()])
const frame = (marker: number) => [0xff, marker, 0, 8, 8, 0x0b, 0xd0, 0x0f, 0xc0, 3]
const png = Uint8Array.from([
  0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0, 0, 0, 13, 73, 72, 68, 82, 0, 0, 2, 0, 0, 0, 1, 0,
])

it('reads how large a photo is before it is unpacked', () => {
  expect(readPhotoHeader(png)).toEqual({ width: 512, height: 256 })
  expect(readPhotoHeader(jpeg([0xff, 0xe0, 0, 3, 1], frame(0xc2)))).toEqual({ width: 4032, height: 3024 })
  expect(readPhotoHeader(new TextEncoder().encode('....ftypheic'))).toBeUndefined()
  for (const broken of [jpeg(frame(0xc4)), jpeg([0xff, 0xe0, 9, 9, 0]), jpeg([0xff, 0xda, 0, 2])]) {
    expect(() => readPhotoHeader(broken)).toThrow('corruptHeader')
  }
})

const loaded = { ...photo, picture: new Blob(), quad: firstQuad(photo) } satisfies LoadedBoardPhoto
const oneLeft = {
  resourceCode: 'PHOTO_BOARD_SCORING',
  mode: 'LIMITED',
  limit: 1,
  used: 0,
  remaining: 1,
  resetsAt: undefined,
  isGuest: false,
}

async function scoring(quota: Partial<PhotoQuota> | undefined, playerId: string | undefined = 'me') {
  const readQuota = async () => {
    if (!quota) throw new Error('no network')
    return { ...oneLeft, ...quota }
  }
  const file = async () => new File(['a'], 'a.jpg')
  const images = { pick: file, recover: file }
  const found = new PhotoScoring(
    playerId,
    readQuota,
    images,
    async () => loaded,
    () => Promise.reject(new Error('none')),
  )
  await found.loadQuota()
  return found
}

it('goes from a photo to its corners, and says that nothing knows the stones yet', async () => {
  const session = await scoring({})
  await session.pick('camera')
  expect([session.phase, session.photo, session.isUnderWay]).toEqual(['ready', loaded, true])
  await session.confirmCorners(loaded.quad)
  expect([session.phase, session.status, session.photo]).toEqual([
    ...['unavailable', 'theRecognitionModelIsNotReady', undefined],
  ])
  session.restart()
  expect(session.canPick).toBe(true)
})

it.each([
  ['a small enough one', {}, {}, 'a photo'],
  ['a huge one', { width: 9000 }, {}, 'tooManyPixels'],
  ['another format', { format: 'WEBP' }, {}, 'unsupportedFormat'],
  ['one that lies on its side', {}, { orientationNormalized: false }, 'invalidDecodedOutput'],
  ['one that stayed too large', {}, { width: 2049 }, 'invalidDecodedOutput'],
])('has the phone decode what browsers lack: %s', async (_, found, decoded, outcome) => {
  const answers: Record<string, object> = {
    inspect: { format: 'HEIC', width: 4000, height: 3000, ...found },
    decode: { base64: btoa('photo'), width: 2048, height: 1536, orientationNormalized: true, ...decoded },
  }
  const decode = decodeOnPhone({ invoke: async (method) => answers[method], listen: () => () => {} })
  const refuse = ({ width, height }: PhotoSize) => {
    if (width * height > 25_000_000) throw new PhotoImageDecodeFailure('tooManyPixels')
  }
  const photo = decode(Uint8Array.of(1), 2048, refuse)
  expect(await photo.then(() => 'a photo', String)).toContain(outcome)
})

it('takes up a photo that was taken before the app was closed', async () => {
  const session = await scoring({})
  session.start()
  await vi.waitFor(() => expect(session.photo).toBe(loaded))
})

it.each([
  [{ remaining: 0 }, 'quotaExhausted', 'noPhotoScoringUsesRemainToday'],
  [{ mode: 'NONE' }, 'quotaExhausted', 'signInToScoreAPhoto'],
  [{ limit: undefined }, 'quotaExhausted', 'noPhotoScoringUsesRemainToday'],
  [{ isGuest: true }, 'quotaExhausted', 'noPhotoScoringUsesRemainToday'],
  [undefined, 'quotaUnavailable', 'usageCouldNotBeConfirmedTry'],
])('with a quota of %j it is %s', async (quota, phase, status) => {
  const session = await scoring(quota)
  expect([session.phase, session.status, session.canPick]).toEqual([phase, status, false])
})

it.each([
  ['CAMERA_ACCESS_DENIED', 'camera', true],
  ['No Permission to use the Camera', 'camera', true],
  ['camera_access_denied', 'gallery', false],
  ['The camera is broken', 'camera', false],
] as const)('"%s" from the %s means that the camera is not allowed: %s', (code, source, isRefused) => {
  expect(isCameraAccessFailure(new ChannelFailure(code, ''), source)).toBe(isRefused)
})
