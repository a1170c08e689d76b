/** Names what the device keeps for one account, so that no other account sees it. */
export function sessionScopeKey(userId: string | undefined): string {
  return userId ? `user.${userId}` : 'guest'
}
