// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { appLocalizationsForLocale } from '#core/l10n/locale.ts'
import { NavigationScope } from '#ui/navigation.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'
import RoomInvitationPage from './room-invitation-page.tsx'
import { type RoomInviteService, roomInviteServiceProvider } from './room-invites.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('another invitation that is opened on the page of the first is followed', async () => {
  const join = vi.fn(async (token: string) => {
    if (token === 'old') throw Object.assign(new Error('It has expired'), { code: 'INVITE_INVALID' })
    return 'room'
  })
  const invites = { joinFriendRoomInvite: join } as unknown as RoomInviteService
  const container = new Container().set(roomInviteServiceProvider, invites)
  const push = vi.fn()
  const texts = await appLocalizationsForLocale('en')
  const page = createRoot(document.body.appendChild(document.createElement('div')))
  for (const token of ['old', 'new']) {
    await act(async () =>
      page.render(
        <Services value={container}>
          <NavigationScope value={{ push, go() {}, back() {} }}>
            <LanguageScope value={{ locale: 'en', texts }}>
              <RoomInvitationPage token={token} region="sg-main" />
            </LanguageScope>
          </NavigationScope>
        </Services>,
      ),
    )
  }
  expect(push).toHaveBeenCalledWith('/play/room', undefined)
})
