import { useEffect } from 'react'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import type { GameSession } from '#features/online-room/session/game-session.ts'
import { LoadingBar } from '#ui/kit/loading-bar.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { MatchPlayersHeader } from './match-players.tsx'

interface ReadyOverlayProps {
  readonly open: boolean
  /** What is known of the game: of one in another region, nothing yet. */
  readonly session: GameSession | undefined
}

/** Tells of a game that opens by itself in a moment. */
export function ReadyOverlay({ open, session }: ReadyOverlayProps) {
  const texts = useTexts()
  const haptics = useService(hapticsProvider)
  const sounds = useService(soundEffectsProvider)
  useEffect(() => {
    if (!open) return
    haptics.play('medium')
    void sounds.play('gameStart')
  }, [open, haptics, sounds])
  return (
    <Dialog open={open} onClose={() => {}} dismissible={false} title={texts.matchFound} data-key="match.ready_overlay">
      <div className="flex flex-col gap-4 text-center">
        {session ? (
          <div className="match-setup">
            <MatchPlayersHeader session={session} />
          </div>
        ) : (
          <p>{texts.waitingForOpponent}</p>
        )}
        <LoadingBar />
        <p className="text-sm">{texts.bothPlayersArePreparingTheBoard}</p>
      </div>
    </Dialog>
  )
}
