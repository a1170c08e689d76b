export const queries = {
  /** There is no gold yet. */
  goldEconomyFeatures: () => ({ goldWallet: false, streakFreeze: false, boardThemeShop: false }),
}
