/** The time by a clock that nobody sets: a computer's own may jump, and all running games would be lost on time. */
export const steadyNow = () => Math.round(performance.timeOrigin + performance.now())
