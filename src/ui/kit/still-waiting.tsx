import { observer } from 'mobx-react-lite'
import type { OwnText } from '#core/l10n/table.ts'
import { useOwnTexts } from '#ui/texts.ts'

const waitingTexts = {
  keptHere: {
    en: 'Not sent yet. Your result is kept on this device and goes out by itself.',
    zhCn: '尚未上传。成绩已保存在本机，稍后会自动上传。',
    zhTw: '尚未上傳。成績已儲存在本機，稍後會自動上傳。',
    ja: 'まだ送信されていません。結果はこの端末に保存され、あとで自動的に送信されます。',
    ko: '아직 전송되지 않았어요. 결과는 이 기기에 저장되고 나중에 자동으로 전송돼요.',
  },
} satisfies Record<string, OwnText>

/** Says so while a result has not reached the server. */
export const StillWaiting = observer(function StillWaiting({
  outbox,
}: {
  outbox: { readonly hasFailed: boolean; readonly waiting: readonly unknown[] }
}) {
  const { keptHere } = useOwnTexts(waitingTexts)
  if (!outbox.hasFailed || outbox.waiting.length === 0) return null
  return (
    <p role="status" data-key="result.waiting" className="text-sm text-balance text-muted">
      {keptHere}
    </p>
  )
})
