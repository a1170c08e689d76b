import { expect, it, vi } from 'vitest'
import { ApiRequestError } from '#core/net/failure.ts'
import type { Viewer } from '#features/account/viewer.ts'
import type { AvatarResource } from './avatars.ts'
import { ProfileEditor } from './profile-editor.ts'

const viewer = { id: 'me', displayName: 'Mei', biography: 'Plays at night', profileVersion: 3 } as Viewer
const face = (id: string, gender: AvatarResource['gender']): AvatarResource => ({
  id,
  gender,
  groupCode: 'default',
  url: `/${id}`,
})

async function edit() {
  const show = vi.fn()
  const dismiss = vi.fn()
  const fetchViewer = vi.fn(async () => viewer)
  const updateProfile = vi.fn(async () => ({ ...viewer, profileVersion: 4 }))
  const selectAvatarResource = vi.fn(async () => ({ ...viewer, profileVersion: 9 }))
  const editor = new ProfileEditor({
    session: { viewer, replaceViewer: vi.fn() },
    fetchViewer,
    updateProfile,
    avatars: {
      avatarGroups: async () => [],
      avatarResources: async () => [face('a', 'female'), face('b', 'other')],
      selectAvatarResource,
      randomizeAvatar: async () => viewer,
      uploadAvatarImage: async () => viewer,
    },
    images: { pick: async () => undefined },
    snackBars: { show, dismiss },
  })
  await editor.load()
  return { editor, show, dismiss, fetchViewer, updateProfile }
}

it('sends what it does not show back as it came, and knows of the version that a new face has made', async () => {
  const { editor, updateProfile } = await edit()
  expect([editor.gender, editor.batch.map(({ id }) => id)]).toEqual(['female', ['a']])
  await editor.choose('a')
  editor.setDisplayName(' Mei Lin ')
  expect(await editor.save()).toBe(true)
  expect(updateProfile).toHaveBeenCalledWith({
    displayName: 'Mei Lin',
    biography: 'Plays at night',
    preferredLanguage: 'system',
    expectedVersion: 9,
  })
})

it('after a change from elsewhere the next try goes through', async () => {
  const { editor, show, dismiss, fetchViewer, updateProfile } = await edit()
  const request = { path: '/graphql', headers: {}, body: { operationName: '', query: '', variables: {} } }
  updateProfile.mockRejectedValueOnce(
    new ApiRequestError('badResponse', '', request, { status: 409, headers: {}, body: { code: 'VERSION_CONFLICT' } }),
  )
  fetchViewer.mockResolvedValue({ ...viewer, profileVersion: 7 })
  expect(await editor.save()).toBe(false)
  expect(show).toHaveBeenCalledWith('saveFailed')
  expect(dismiss).not.toHaveBeenCalled()
  expect(await editor.save()).toBe(true)
  expect(dismiss).toHaveBeenCalled()
  expect(updateProfile).toHaveBeenLastCalledWith(expect.objectContaining({ expectedVersion: 7 }))
})

it('says what is wrong with a name that the server has refused', async () => {
  const { editor, show, updateProfile } = await edit()
  for (const name of ['', 'Mеi']) {
    updateProfile.mockRejectedValueOnce(new Error('No such name'))
    editor.setDisplayName(name)
    expect(await editor.save()).toBe(false)
    expect(editor.fault).toBeDefined()
  }
  expect(show.mock.calls.length).toBe(2)
  editor.setDisplayName('Mei')
  expect([await editor.save(), editor.fault]).toEqual([true, undefined])
})
