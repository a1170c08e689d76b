/** The value, or the end that it lies beyond. A share lies between 0 and 1. */
export function clamp(value: number, low = 0, high = 1): number {
  return Math.min(Math.max(value, low), high)
}
