import { Random } from '#engine/random.ts'

/** Learns what makes people choose: each choice has options, each option has traits, and each trait gets a weight. */
export class Choices {
  private readonly weightOf = new Map<number, number>()
  private readonly options: Int32Array[] = []
  private readonly choices: { first: number; count: number; chosen: number }[] = []
  private weights = new Float32Array()
  private squares = new Float32Array()

  /** Notes a choice. Traits are numbers of any kind; those that `knows` refuses are left out. */
  add(options: readonly (readonly number[])[], chosen: number, knows: (trait: number) => boolean = () => true): void {
    this.choices.push({ first: this.options.length, count: options.length, chosen })
    for (const traits of options) {
      this.options.push(Int32Array.from(traits.filter(knows), (trait) => this.indexOf(trait)))
    }
  }

  /** Goes over all choices some times. Weights that little speaks for are kept small. */
  learn(rounds: number, rate: number, restraint: number): void {
    this.weights = new Float32Array(this.weightOf.size)
    this.squares = new Float32Array(this.weightOf.size).fill(1e-3)
    for (let round = 1; round <= rounds; round++) {
      let surprise = 0
      for (const index of shuffled(this.choices.length)) surprise += this.learnFrom(index, rate, restraint)
      console.log(`  round ${round}: surprise ${(surprise / this.choices.length).toFixed(3)}`)
    }
  }

  weight(trait: number): number {
    const index = this.weightOf.get(trait)
    return index === undefined ? 0 : this.weights[index]!
  }

  get traits(): number[] {
    return [...this.weightOf.keys()]
  }

  private learnFrom(index: number, rate: number, restraint: number): number {
    const { options, weights, squares } = this
    const { first, count, chosen } = this.choices[index]!
    const chances = new Float64Array(count)
    let sum = 0
    for (let i = 0; i < count; i++) {
      let value = 0
      for (const trait of options[first + i]!) value += weights[trait]!
      chances[i] = Math.exp(value)
      sum += chances[i]!
    }
    for (let i = 0; i < count; i++) {
      const error = chances[i]! / sum - (i === chosen ? 1 : 0)
      if (Math.abs(error) < 1e-4) continue
      for (const trait of options[first + i]!) {
        const slope = error + restraint * weights[trait]!
        squares[trait]! += slope * slope
        weights[trait]! -= (rate * slope) / Math.sqrt(squares[trait]!)
      }
    }
    return -Math.log(chances[chosen]! / sum)
  }

  private indexOf(trait: number): number {
    let index = this.weightOf.get(trait)
    if (index === undefined) {
      index = this.weightOf.size
      this.weightOf.set(trait, index)
    }
    return index
  }
}

const random = new Random(1)

function shuffled(length: number): Int32Array {
  const order = Int32Array.from({ length }, (_, index) => index)
  for (let i = length - 1; i > 0; i--) {
    const other = random.below(i + 1)
    const kept = order[i]!
    order[i] = order[other]!
    order[other] = kept
  }
  return order
}
