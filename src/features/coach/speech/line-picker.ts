/** Something that can be said; heavier lines are said more often. */
export interface WeightedLine {
  readonly text: string
  readonly weight: number
}

/** Remembers what was said, so that a coach does not repeat themselves. */
export class CoachLinePicker {
  private readonly recent = new Map<string, string[]>()
  private readonly used = new Map<string, Set<string>>()
  private readonly last = new Map<string, string>()

  constructor(private readonly random: () => number = Math.random) {}

  /** Any line but the last three, as far as there are others. */
  pickAvoidingRecent<T extends WeightedLine>(lines: readonly T[], memoryKey: string): T | undefined {
    if (!lines.length) return undefined
    const recent = this.recent.get(memoryKey) ?? []
    const fresh = lines.filter((line) => !recent.includes(line.text))
    const chosen = this.drawWeighted(fresh.length ? fresh : lines)
    const remembered = Math.min(lines.length - 1, 3)
    const texts = [...recent.filter((text) => text !== chosen.text), chosen.text]
    this.recent.set(memoryKey, remembered ? texts.slice(-remembered) : [])
    return chosen
  }

  /** Every line once before any comes again, and never the same twice in a row. */
  pickUnusedInCycle<T extends WeightedLine>(lines: readonly T[], memoryKey: string): T | undefined {
    if (!lines.length) return undefined
    const texts = new Set(lines.map((line) => line.text))
    const used = new Set([...(this.used.get(memoryKey) ?? [])].filter((text) => texts.has(text)))
    if (used.size === texts.size) used.clear()
    const last = used.size === 0 && texts.size > 1 ? this.last.get(memoryKey) : undefined
    const chosen = this.drawWeighted(lines.filter((line) => !used.has(line.text) && line.text !== last))
    this.used.set(memoryKey, used.add(chosen.text))
    this.last.set(memoryKey, chosen.text)
    return chosen
  }

  private drawWeighted<T extends WeightedLine>(lines: readonly T[]): T {
    const weightOf = (line: T) => Math.max(line.weight, 1)
    let left = this.random() * lines.reduce((sum, line) => sum + weightOf(line), 0)
    for (const line of lines) {
      left -= weightOf(line)
      if (left < 0) return line
    }
    return lines.at(-1)!
  }
}
