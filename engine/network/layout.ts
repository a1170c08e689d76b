import type { Layer } from './layers.ts'

/** The kernels multiply so many columns at a time. */
const STRIP = 8

/** Weights by input and then output, eight outputs at a time: what `multiply` wants on the right. */
export function inStrips({ outputs, inputs, weights }: Layer): Float32Array {
  const result = new Float32Array(outputs * inputs)
  for (let output = 0; output < outputs; output++) {
    const strip = Math.floor(output / STRIP) * STRIP * inputs + (output % STRIP)
    for (let input = 0; input < inputs; input++) result[strip + input * STRIP] = weights[output * inputs + input]!
  }
  return result
}

/** The weights of the first layer by plane and place, all outputs of a place side by side. */
export function byPlace({ outputs, inputs, weights }: Layer): Float32Array {
  return Float32Array.from(weights, (_, index) => weights[(index % outputs) * inputs + Math.floor(index / outputs)]!)
}

/** How three weights in a row act on six points, for four results at a time (Winograd). */
const SPREAD = [
  [1 / 4, 0, 0],
  [-1 / 6, -1 / 6, -1 / 6],
  [-1 / 6, 1 / 6, -1 / 6],
  [1 / 24, 1 / 12, 1 / 6],
  [1 / 24, -1 / 12, 1 / 6],
  [0, 0, 1],
] as const

/** Turns a convolution of three by three into the 36 matrices that `convolve` multiplies with. */
export function transformed({ outputs, inputs, weights, bias }: Layer): Float32Array {
  const channels = inputs / 9
  const result = new Float32Array(36 * outputs * channels)
  for (let row = 0; row < 6; row++) {
    for (let column = 0; column < 6; column++) {
      const factors = SPREAD[row]!.flatMap((above) => SPREAD[column]!.map((beside) => above * beside))
      const matrix = new Float32Array(outputs * channels)
      for (let i = 0; i < matrix.length; i++) {
        let sum = 0
        for (let place = 0; place < 9; place++) sum += factors[place]! * weights[9 * i + place]!
        matrix[i] = sum
      }
      const strips = inStrips({ outputs, inputs: channels, weights: matrix, bias })
      result.set(strips, (6 * row + column) * matrix.length)
    }
  }
  return result
}
