import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { apiErrorCode } from '#core/net/failure.ts'
import { together, useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { type GroupDetailTab, GroupDetailView } from './group-detail-view.tsx'
import { GroupPost } from './group-forms.ts'
import { groupsServiceProvider } from './groups-service.ts'

export default observer(function GroupPage({ groupId }: { groupId: string }) {
  const service = useService(groupsServiceProvider)
  const [tab, setTab] = useState<GroupDetailTab>('members')
  const group = useAnswer(['groups', groupId], () => service.group(groupId))
  const members = useAnswer(['groups', groupId, 'members'], () => service.members(groupId))
  const news = useAnswer(['group-news', groupId], () => service.news(groupId))
  const post = useController((get) => new GroupPost(groupId, service, get(snackBarsProvider)), groupId)
  return (
    <GroupDetailView
      club={together(group, members, news)}
      isMissing={apiErrorCode(members.error) === 'GROUP_NOT_FOUND'}
      tab={tab}
      onTab={setTab}
      draft={post.text}
      onDraft={post.setText}
      posting={post.posting.isRunning}
      onPost={post.submit}
    />
  )
})
