import './winrate-legend.css'
import { useTexts } from '#ui/texts.ts'

interface WinrateLegendProps {
  readonly caption: string
  /** What a red frame stands for, where there is one. */
  readonly marked?: string
}

/** Says whose the areas of a curve are. */
export function WinrateLegend({ caption, marked }: WinrateLegendProps) {
  const texts = useTexts()
  const entries = [
    ['black', texts.black],
    ['white', texts.white],
    ['marked', marked],
  ] as const
  return (
    <div className="winrate-legend">
      <ul>
        {entries.map(
          ([kind, label]) =>
            label && (
              <li key={kind}>
                <span aria-hidden data-kind={kind} />
                {label}
              </li>
            ),
        )}
      </ul>
      <p>{caption}</p>
    </div>
  )
}
