/** What `npm run bench` prints: each `*.bench.ts` exports `figures`, by name. Undefined is what cannot be measured here. */
export type Figures = Readonly<Record<string, () => Promise<Figure | undefined> | Figure>>

export interface Figure {
  readonly value: number
  readonly unit: string
}
