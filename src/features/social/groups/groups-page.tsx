import { observer } from 'mobx-react-lite'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { CreateGroupSheet } from './create-group-sheet.tsx'
import { NewGroup } from './group-forms.ts'
import { groupsServiceProvider } from './groups-service.ts'
import { GroupsView } from './groups-view.tsx'

export default observer(function GroupsPage() {
  const navigation = useNavigation()
  const service = useService(groupsServiceProvider)
  const groups = useAnswer(['groups'], () => service.groups())
  const form = useController((get) => new NewGroup(service, get(snackBarsProvider)))
  return (
    <>
      <GroupsView
        groups={groups}
        onOpen={(id) => navigation.push(`/groups/${encodeURIComponent(id)}`)}
        onCreate={form.open}
      />
      <CreateGroupSheet
        open={form.isOpen}
        onClose={form.close}
        name={form.name}
        onName={form.setName}
        description={form.description}
        onDescription={form.setDescription}
        isPublic={form.isPublic}
        onPublic={form.setPublic}
        saving={form.saving.isRunning}
        onSubmit={form.submit}
      />
    </>
  )
})
