/** One thing that happens after a while. Setting it again gives up what it was set for before. */
export class Alarm {
  private timer: ReturnType<typeof setTimeout> | undefined

  set(milliseconds: number, ring: () => void): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(ring, milliseconds)
  }

  clear(): void {
    clearTimeout(this.timer)
  }
}

export const pause = (milliseconds: number) => new Promise<void>((done) => setTimeout(done, milliseconds))

/** What `work` brings, or nothing where it takes longer than this: then it goes on by itself. */
export const inTime = <T>(milliseconds: number, work: Promise<T> | undefined): Promise<T | undefined> =>
  Promise.race([work, pause(milliseconds).then(() => undefined)])
