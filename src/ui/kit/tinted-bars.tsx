import type { CSSProperties, ReactNode } from 'react'
import { type HexColor, isLightColor, tintStyle } from '../tint.ts'

/** The head of a screen that is drawn over a colour of its own. */
export function TintedHeader({
  tint,
  title,
  subtitle,
  leading,
}: {
  tint: HexColor
  title: string
  subtitle?: string
  leading?: ReactNode
}) {
  const glow = isLightColor(tint) ? 0.12 : 0.45
  return (
    <header
      className="flex items-center gap-1 border-b-[0.8px] border-[color-mix(in_srgb,var(--tint-foreground)_12%,transparent)] bg-linear-to-b from-[color-mix(in_srgb,var(--tint),#000_28%)] to-transparent pt-[calc(env(safe-area-inset-top)+4px)] pr-2 pb-2.5 text-(--tint-foreground) flat:border-b-0 [&_button]:text-(--tint-foreground)"
      style={{ ...tintStyle(tint), paddingLeft: leading ? 4 : 16 } as CSSProperties}
    >
      {leading}
      <div className="min-w-0">
        <h1 className="line-clamp-2 text-lg font-semibold" style={{ textShadow: `0 0 8px rgb(0 0 0 / ${glow})` }}>
          {title}
        </h1>
        {subtitle && <p className="line-clamp-2 text-sm text-(--tint-unselected)">{subtitle}</p>}
      </div>
    </header>
  )
}

const night: HexColor = '#1c1917'

/** The foot of such a screen: always dark, whatever lies above it. */
export function TintedFooter({ children }: { children: ReactNode }) {
  return (
    <footer
      className="border-t-[0.8px] border-[color-mix(in_srgb,var(--tint-foreground)_12%,transparent)] bg-linear-to-b from-transparent to-[color-mix(in_srgb,var(--tint),#000_22%)] p-3 pb-[calc(env(safe-area-inset-bottom)+12px)] flat:border-t-0"
      style={tintStyle(night) as CSSProperties}
    >
      {children}
    </footer>
  )
}
