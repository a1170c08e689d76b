const byEntity: Readonly<Record<string, string>> = { OPEN_GAME_RECORD: '/game-records', OPEN_MATCH: '/play' }

/** Which page a notification opens; undefined when it only tells something. */
export function notificationRoute(type: string | undefined, entityId: string | undefined): string | undefined {
  const action = type?.trim() ?? ''
  if (action === 'OPEN_NOTIFICATIONS') return '/notifications'
  const id = entityId?.trim()
  return id && Object.hasOwn(byEntity, action) ? `${byEntity[action]}/${encodeURIComponent(id)}` : undefined
}
