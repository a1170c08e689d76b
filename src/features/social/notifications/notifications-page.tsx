import { observer } from 'mobx-react-lite'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { usePagedList } from '#ui/kit/paged-list.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { notificationRoute } from '../notification-route.ts'
import { Inbox } from './inbox.ts'
import { type AppNotification, notificationsServiceProvider } from './notifications.ts'
import { NotificationsView } from './notifications-view.tsx'

const keyOf = ({ id }: AppNotification) => id

export default observer(function NotificationsPage() {
  const navigation = useNavigation()
  const service = useService(notificationsServiceProvider)
  const inbox = useController((get) => new Inbox(service, get(snackBarsProvider)))
  const list = usePagedList({
    key: ['notifications'],
    load: (after: string | undefined) => service.notifications(after),
    keyOf,
  })
  return (
    <NotificationsView
      list={{ ...list, items: list.items.map(inbox.seen) }}
      markingAll={inbox.markingAll.isRunning}
      onMarkAll={() => inbox.markAllRead(list.items)}
      onOpen={(notification) => {
        inbox.open(notification)
        const route = notificationRoute(notification.action?.type, notification.action?.entityId)
        if (route) navigation.push(route)
      }}
    />
  )
})
