/** What `npm run bench` prints: each `*.bench.ts` exports `figures`, by name. */
export type Figures = Readonly<Record<string, () => Promise<Figure> | Figure>>

export interface Figure {
  readonly value: number
  readonly unit: string
}
