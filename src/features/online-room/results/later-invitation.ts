import { reaction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { type Get, provider } from '#core/container.ts'
import { bothWaysProvider } from '#core/net/both-ways.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { type SnackBars, snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Rematch } from './rematch.ts'

/** After so long nobody expects the opponent to ask for another game. */
const patience = 120_000

/** Who has left a finished game still hears, wherever in the app, that the opponent wants another one. */
export class LaterInvitation {
  private stopListening: (() => void) | undefined

  constructor(private readonly get: Get) {}

  listen(roomId: string, openRoom: (roomId: string, opensItself: boolean) => void): void {
    this.stop()
    const rematch = new Rematch(this.get(bothWaysProvider), roomId, this.get(lifecycleProvider), openRoom)
    const end = new Alarm()
    end.set(patience, this.stop)
    let takeAway = () => {}
    const stops = [
      rematch.start(),
      reaction(
        () => rematch.isInvited,
        (isInvited) => {
          takeAway()
          if (!isInvited) return
          end.set(patience, this.stop)
          takeAway = askOverAll(this.get(snackBarsProvider), rematch)
        },
      ),
      // Who sits at another board has chosen.
      reaction(
        () => rematch.isSettled || rematch.state?.reason === 'IN_ANOTHER_GAME',
        (isOver) => isOver && this.stop(),
      ),
      () => end.clear(),
      () => takeAway(),
    ]
    this.stopListening = () => {
      for (const stop of stops) stop()
    }
  }

  readonly stop = () => {
    this.stopListening?.()
    this.stopListening = undefined
  }
}

/** Puts the opponent's question over whatever page stands, until the returned function takes it away. */
export function askOverAll(snackBars: SnackBars, rematch: Rematch): () => void {
  return snackBars.ask({
    what: 'yourOpponentInvitedYouToPlay',
    run: () => void rematch.respond(true),
    label: 'acceptInvitation',
    decline: () => void rematch.respond(false),
  })
}

export const laterInvitationProvider = provider((get) => new LaterInvitation(get))
