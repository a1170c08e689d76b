/** Long tables stand in a weights file as base64. */
export const packIntegers = (numbers: readonly number[]): string =>
  Buffer.from(Int32Array.from(numbers).buffer).toString('base64')

export const packHundredths = (numbers: readonly number[]): string =>
  Buffer.from(Int16Array.from(numbers, (number) => Math.round(number * 100)).buffer).toString('base64')
