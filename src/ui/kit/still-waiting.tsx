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
  onlyWhileOpen: {
    en: 'Not sent yet. This device is full: keep the app open until you are online.',
    zhCn: '尚未上传。本机存储空间已满：联网前请不要关闭应用。',
    zhTw: '尚未上傳。本機儲存空間已滿：連上網路前請不要關閉 App。',
    ja: 'まだ送信されていません。端末の空き容量がないため、オンラインになるまでアプリを閉じないでください。',
    ko: '아직 전송되지 않았어요. 기기에 저장 공간이 없으니, 온라인이 될 때까지 앱을 닫지 마세요.',
  },
} satisfies Record<string, OwnText>

/** Says so while a result has not reached the server. */
export const StillWaiting = observer(function StillWaiting({
  outbox,
}: {
  outbox: { readonly hasFailed: boolean; readonly waiting: readonly unknown[]; readonly isKept: boolean }
}) {
  const { keptHere, onlyWhileOpen } = useOwnTexts(waitingTexts)
  if (!outbox.hasFailed || outbox.waiting.length === 0) return null
  return (
    <p role="status" data-key="result.waiting" className="text-sm text-balance text-muted">
      {outbox.isKept ? keptHere : onlyWhileOpen}
    </p>
  )
})
