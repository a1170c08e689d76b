/**
 * Answers, after an `await`, whether the work that asked is still the wanted one.
 *
 *     const current = this.loads.begin()
 *     const page = await this.fetchPage()
 *     if (!current()) return
 */
export class CurrentRun {
  private run = 0

  /** Starts a run and makes every earlier one stale. */
  begin(): () => boolean {
    const mine = ++this.run
    return () => mine === this.run
  }

  /** Makes every run stale: the screen is gone, the account has changed. */
  cancel(): void {
    this.run++
  }
}
