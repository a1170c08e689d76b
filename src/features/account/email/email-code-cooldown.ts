import { provider } from '#core/container.ts'
import { useService } from '#ui/services.ts'
import { useTick } from '#ui/tick.ts'

const pause = 60_000

const normalise = (key: string) => key.trim().toLowerCase()

/** Who was sent a code has to wait a minute for the next one, also when the page was left in between. */
export class EmailCodeCooldown {
  private readonly ends = new Map<string, number>()

  startCooldown(key: string) {
    this.ends.set(normalise(key), Date.now() + pause)
  }

  secondsLeft(key: string): number {
    const left = (this.ends.get(normalise(key)) ?? 0) - Date.now()
    if (left > 0) return Math.ceil(left / 1000)
    this.ends.delete(normalise(key))
    return 0
  }
}

export const emailCodeCooldownProvider = provider(() => new EmailCodeCooldown())

/** Counts down in a view. A cooldown that starts is seen with the view's next change. */
export function useCooldownSeconds(key: string): number {
  const seconds = useService(emailCodeCooldownProvider).secondsLeft(key)
  useTick(seconds > 0 ? 1000 : undefined)
  return seconds
}
