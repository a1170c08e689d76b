import { makeAutoObservable, runInAction } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { Events } from '#core/events.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { clipboardProvider } from '#core/platform/clipboard.ts'
import { type LifecycleState, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { pushBridgeProvider } from '#core/platform/push.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { appLanguageProvider } from '../language.ts'
import { routerProvider } from '../routes/router.ts'
import { appLinkToRoute, inviteCodeFromLink, inviteCodeFromReferrer } from './addresses.ts'
import { appLinksProvider } from './app-links.ts'
import { Arrivals } from './arrivals.ts'

const host = 'www.kaloran.example'
const token = 'a'.repeat(50)

it.each([
  [`https://${host}/play/R1`, '/play/R1'],
  [`https://WWW.Kaloran.example:443/play/R1/?r=us-west`, '/play/R1?r=us-west'],
  [`https://${host}/play/R1?r=US West`, '/play/R1'],
  [`https://${host}/watch/R1?token=12345678&r=sg-main`, '/watch/R1?token=12345678&r=sg-main'],
  [`https://${host}/watch/R1?token=1234567`, undefined],
  [`https://${host}/play/invite?t=${token}`, `/play/invite?t=${token}`],
  [`https://${host}/play/invite?t=${token.slice(1)}`, undefined],
  [`https://${host}/play/invite?t=${token}&r=US`, undefined],
  [`https://${host}/play/Level-Test`, undefined],
  [`https://${host}/play/R1/moves`, undefined],
  [`https://${host}:8443/play/R1`, undefined],
  [`https://me@${host}/play/R1`, undefined],
  [`http://${host}/play/R1`, undefined],
  ['https://other.example/play/R1', undefined],
  ['hello', undefined],
])('%s opens %s', (link, route) => expect(appLinkToRoute(link, host)).toBe(route))

it('finds the code of an invitation in a link and in what the store tells', () => {
  expect(inviteCodeFromLink(`https://${host}/i/ab-cd-efgh`, host)).toBe('ABCDEFGH')
  expect(inviteCodeFromLink(`https://${host}/play/ABCDEFGH`, host)).toBeUndefined()
  expect(inviteCodeFromReferrer('utm_source=x&invite=abcd%2Defgh')).toBe('ABCDEFGH')
  expect(inviteCodeFromReferrer('')).toBeUndefined()
})

describe('whoever comes from outside', () => {
  beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-10T12:00:00Z') }))
  afterEach(() => void vi.useRealTimers())

  const invitable = { code: 'OWNCDE22', invitedBy: null, claimDeadline: '2026-03-11T00:00:00Z' }

  function app({
    signedIn = true,
    at = '/home',
    link = undefined as string | undefined,
    inviteLink = undefined as string | undefined,
    action = undefined as { type: string; entityId: string | undefined } | undefined,
    copied = undefined as string | undefined,
    invite = invitable as object,
  }) {
    const { api, preferences } = testBackend(async () => ({ data: { myInvite: await invite } }))
    const session = makeAutoObservable(
      { isReady: false, viewer: signedIn ? { id: 'mei' } : undefined },
      {},
      { deep: false },
    )
    const lifecycle = Object.assign(new Events<LifecycleState>(), { state: 'resumed' })
    const went: string[] = []
    const pages = {
      top: { address: at },
      go(address: string) {
        went.push(address)
        pages.top = { address }
      },
    }
    const once = (value: string | undefined) => {
      let held = value
      return async () => {
        const taken = held
        held = undefined
        return taken
      }
    }
    let nextLink = once(link)
    const arrivals = new Events<void>()
    const snackBars = { show: vi.fn() }
    const container = new Container()
      .set(apiClientProvider, api)
      .set(preferencesProvider, preferences)
      .set(sessionControllerProvider, session as never)
      .set(lifecycleProvider, lifecycle as never)
      .set(routerProvider, { pages, topScreen: { isGame: at.startsWith('/play/') } } as never)
      .set(snackBarsProvider, snackBars as never)
      .set(appLanguageProvider, { current: { texts: { thatLinkIsntValidYoureBack: 'invalid' } } } as never)
      .set(clipboardProvider, { readTextUnasked: async () => copied } as never)
      .set(pushBridgeProvider, { takePendingAction: async () => action, taps: new Events<void>() } as never)
      .set(appLinksProvider, {
        takeLink: () => nextLink(),
        takeInviteLink: once(inviteLink),
        takeInstallReferrer: async () => undefined,
        listen: (handler) => arrivals.listen(handler),
      })
    onTestFinished(new Arrivals(container.get).start())
    const settle = () => vi.advanceTimersByTimeAsync(10)
    return {
      went,
      pages,
      snackBars,
      preferences,
      async open() {
        runInAction(() => {
          session.isReady = true
        })
        await settle()
      },
      async signIn() {
        runInAction(() => {
          session.viewer = { id: 'mei' }
        })
        await settle()
      },
      async comeBack() {
        lifecycle.emit('resumed')
        await settle()
      },
      /** The phone tells of the link when the app has already looked for one. */
      async comeBackBy(late: string) {
        lifecycle.emit('resumed')
        await vi.advanceTimersByTimeAsync(0)
        nextLink = once(late)
        arrivals.emit()
        await settle()
      },
    }
  }

  const room = `https://localhost/play/R1`
  const action = { type: 'OPEN_GAME_RECORD', entityId: ' a/b ' }

  it.each([
    ['a link before a notification', { link: room, action }, ['/play/R1']],
    ['a notification', { action }, ['/game-records/a%2Fb']],
    ['a notification without a subject', { action: { type: 'OPEN_MATCH', entityId: ' ' } }, []],
    ['a copied room', { copied: room }, ['/play/R1']],
    ['a copied room while at a board', { copied: room, at: '/play/R2' }, []],
    ['the place where they are', { link: room, at: '/play/R1' }, []],
    ['an invitation', { inviteLink: 'https://localhost/i/ABCDEFGH' }, ['/invite?claim=ABCDEFGH']],
    ['an invitation, but not out of a game', { inviteLink: 'https://localhost/i/ABCDEFGH', at: '/play/R2' }, []],
    [
      'their own invitation',
      { inviteLink: 'https://localhost/i/ABCDEFGH', invite: { ...invitable, code: 'ABCDEFGH' } },
      [],
    ],
  ])('is led by %s', async (_, from, went) => {
    const player = app(from)
    await player.open()
    expect(player.went).toEqual(went)
  })

  it('is not called away by an invitation that took long to look up', async () => {
    const invite = new Promise((answer) => setTimeout(answer, 5000, invitable))
    const player = app({ inviteLink: 'https://localhost/i/ABCDEFGH', invite })
    await player.open()
    player.pages.top = { address: '/problems/42' }
    await vi.advanceTimersByTimeAsync(5000)
    expect(player.went).toEqual([])
    player.pages.top = { address: '/home' }
    await player.comeBack()
    expect(player.went).toEqual(['/invite?claim=ABCDEFGH'])
  })

  it('is led by a link that comes late', async () => {
    const player = app({})
    await player.open()
    await player.comeBackBy(room)
    expect(player.went).toEqual(['/play/R1'])
  })

  it('hears of a link that is none of ours', async () => {
    const player = app({ link: 'https://localhost/else/where', at: '/more' })
    await player.open()
    expect(player.went).toEqual(['/home'])
    expect(player.snackBars.show).toHaveBeenCalledWith('thatLinkIsntValidYoureBack')
  })

  it('keeps what waits until they have signed in, and follows a copied link once', async () => {
    const player = app({ signedIn: false, inviteLink: 'https://localhost/i/ABCDEFGH', copied: room })
    await player.open()
    expect(player.went).toEqual(['/register'])
    await player.signIn()
    expect(player.went).toEqual(['/register', '/invite?claim=ABCDEFGH'])
    await player.preferences.remove('invite.pending_code.v1')
    await player.comeBack()
    await player.comeBack()
    expect(player.went.slice(2)).toEqual(['/play/R1'])
  })
})
