import { provider } from '#core/container.ts'
import { isJsonMap, jsonMapOrEmpty, optionalList, optionalTextForm, readMap, textForm } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import type { ListPart } from '#core/net/list-part.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

export interface NotificationAction {
  readonly type: string
  readonly entityId?: string | undefined
}

export interface AppNotification {
  readonly id: string
  readonly title: string
  readonly body: string
  readonly action?: NotificationAction | undefined
  /** Missing as long as it is new. */
  readonly readAt?: string | undefined
}

const notifications = loudGql`query notifications($first: Int!, $after: String) {
  notifications(first: $first, after: $after) {
    nodes { id type title body action { type entityId } readAt createdAt expiresAt } nextCursor unreadCount
  }
}`
const markNotificationRead = gql`
  mutation markNotificationRead($id: ID!) { markNotificationRead(id: $id) { ok } }`.changes('notifications', 'home')
const markAllNotificationsRead = loudGql`
  mutation markAllNotificationsRead { markAllNotificationsRead { ok } }`.changes('notifications', 'home')

function parseNotification(value: unknown): AppNotification {
  const { id, title, body, action, readAt } = readMap(value, 'notification')
  return {
    id: textForm(id ?? ''),
    title: textForm(title ?? ''),
    body: textForm(body ?? ''),
    action: isJsonMap(action)
      ? { type: textForm(action.type ?? ''), entityId: optionalTextForm(action.entityId) }
      : undefined,
    readAt: optionalTextForm(readAt),
  }
}

/** What happened while the player was away. */
export class NotificationsService {
  constructor(private readonly api: ApiClient) {}

  notifications(after?: string): Promise<ListPart<AppNotification>> {
    return runGraphQlRequest(this.api, notifications, {
      variables: { first: 50, ...(after !== undefined && { after }) },
      parse(value) {
        const { nodes, nextCursor } = jsonMapOrEmpty(value)
        return {
          items: (optionalList(nodes, 'nodes') ?? []).map(parseNotification),
          next: optionalTextForm(nextCursor),
        }
      },
    })
  }

  markRead(id: string): Promise<unknown> {
    return runGraphQlRequest(this.api, markNotificationRead, { variables: { id }, parse: Boolean })
  }

  markAllRead(): Promise<unknown> {
    return runGraphQlRequest(this.api, markAllNotificationsRead, { parse: Boolean })
  }
}

export const notificationsServiceProvider = provider((get) => new NotificationsService(get(apiClientProvider)))
