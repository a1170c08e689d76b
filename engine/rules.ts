export interface Rules {
  /** What may not come back: only the position of a moment ago, any earlier one, or one with the same player to move. */
  readonly ko: 'simple' | 'positional' | 'situational'
  readonly suicide: boolean
  readonly counts: 'area' | 'territory'
}

export const RULES: Readonly<Record<string, Rules>> = {
  chinese: { ko: 'positional', suicide: false, counts: 'area' },
  japanese: { ko: 'simple', suicide: false, counts: 'territory' },
  korean: { ko: 'simple', suicide: false, counts: 'territory' },
  aga: { ko: 'situational', suicide: false, counts: 'area' },
  'tromp-taylor': { ko: 'positional', suicide: true, counts: 'area' },
  'new-zealand': { ko: 'situational', suicide: true, counts: 'area' },
  'stone-scoring': { ko: 'simple', suicide: true, counts: 'area' },
}
