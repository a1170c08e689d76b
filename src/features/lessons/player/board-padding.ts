/** On few lines the stones are large: those at the edge need more wood around them. As a share of the board's side. */
export const paddingOf = (boardSize: number) => Math.max(0.065, 0.65 / (boardSize + 0.3))
