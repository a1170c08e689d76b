import { reaction } from 'mobx'
import { useEffect } from 'react'
import type { LocalGame } from '#core/go/local-game.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { soundEffectsProvider, stoneCue } from '#core/platform/sound-effects.ts'
import { useService } from '#ui/services.ts'

/** Every stone is heard and felt; those that stand already when the page opens are not. */
export function useStoneSounds(game: Pick<LocalGame, 'moves'>) {
  const sounds = useService(soundEffectsProvider)
  const haptics = useService(hapticsProvider)
  useEffect(() => {
    void sounds.prewarm()
    return reaction(
      () => game.moves,
      (moves, before) => {
        const last = moves.at(-1)
        if (moves.length <= before.length || !last?.point) return
        const [sound, haptic] = stoneCue(last.captured.length)
        void sounds.play(sound)
        haptics.play(haptic)
      },
    )
  }, [game, sounds, haptics])
}
