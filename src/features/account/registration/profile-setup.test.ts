import { expect, it, vi } from 'vitest'
import { refusal, testBackend } from '#core/net/test-backend.ts'
import { updateProfile } from '../profile-update.ts'
import { parseViewer, type Viewer } from '../viewer.ts'
import { ProfileSetupForm } from './profile-setup.ts'

/** A backend with one new player; `answers` tells what comes back once a name is stored. */
function newPlayer(answers: 'always' | 'never' | 'lost' = 'always') {
  const player = { id: 'mei', profileVersion: 0, profileCompleted: false }
  const { api, sent } = testBackend(() => {
    if (answers === 'never') return refusal('INTERNAL')
    player.profileVersion++
    player.profileCompleted = true
    return answers === 'lost' ? 502 : { data: { updateProfile: player } }
  })
  const session = {
    viewer: parseViewer(player) as Viewer | undefined,
    replaceViewer(viewer: Viewer) {
      session.viewer = viewer
    },
    refreshViewer: vi.fn(async () => {
      session.viewer = parseViewer(player)
    }),
  }
  return { form: new ProfileSetupForm(session, (profile) => updateProfile(api, profile)), sent, session }
}

it.each(['', '   ', 'x'.repeat(25)])('does not send "%s" as a name', async (name) => {
  const { form, sent } = newPlayer()
  form.setDisplayName(name)
  await form.save()
  expect(form.fault).toBe('enterADisplayNameWith1')
  expect(sent).toHaveLength(0)
})

it('sends a name once and trimmed, with the rest of the profile as it was', async () => {
  const { form, sent, session } = newPlayer()
  form.setDisplayName('  Haruka ')
  await Promise.all([form.save(), form.save()])
  expect(sent.map(({ variables }) => variables)).toEqual([
    { input: { displayName: 'Haruka', biography: null, preferredLanguage: 'system', expectedVersion: 0 } },
  ])
  expect(session.viewer?.profileCompleted).toBe(true)
  expect(form.saving.error).toBeUndefined()
})

it('keeps the typed name when it could not be saved', async () => {
  const { form } = newPlayer('never')
  form.setDisplayName('Haruka')
  await form.save()
  expect(form.displayName).toBe('Haruka')
  expect(form.saving).toMatchObject({ isRunning: false, error: { what: 'saveFailed' } })
})

it('goes on when only the answer was lost', async () => {
  const { form, session } = newPlayer('lost')
  form.setDisplayName('Haruka')
  await form.save()
  expect(session.viewer?.profileCompleted).toBe(true)
  expect(form.saving.error).toBeUndefined()
})
