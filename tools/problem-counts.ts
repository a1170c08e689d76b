import { readdirSync, readFileSync } from 'node:fs'

const folder = new URL('../content/problems/', import.meta.url)

/** How many problems players of each grade can get. */
export const problemCounts = (): Readonly<Record<string, number>> =>
  Object.fromEntries(
    readdirSync(folder).map((name) => {
      const lines = readFileSync(new URL(name, folder), 'utf8').split('\n')
      return [name.replace('.jsonl', ''), lines.filter((line) => line && !line.includes('"withdrawn":true')).length]
    }),
  )
