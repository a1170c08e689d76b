import { Capacitor } from '@capacitor/core'
import { Share as NativeShare } from '@capacitor/share'
import { base64Of } from '../base64.ts'
import { provider } from '../container.ts'
import { textForm } from '../json.ts'
import { type NativeChannel, nativeChannelsProvider } from './channels.ts'
import { type Clipboard, clipboardProvider } from './clipboard.ts'

export interface SharedContent {
  readonly title?: string
  readonly text?: string
  readonly files?: readonly File[]
}

/** Without a share sheet files go to the downloads and a text into the clipboard. */
export type ShareOutcome = 'shared' | 'dismissed' | 'saved' | 'copied' | 'failed'

export interface ShareSheet {
  /** People hand things on by it here; elsewhere they copy them. */
  readonly isUsual: boolean
  share(content: SharedContent): Promise<ShareOutcome>
}

class BrowserShareSheet implements ShareSheet {
  constructor(
    private readonly clipboard: Clipboard,
    private readonly shell: NativeChannel,
  ) {}

  get isUsual(): boolean {
    const isHeldInHand = matchMedia('(pointer: coarse)').matches
    return Capacitor.isNativePlatform() || (isHeldInHand && typeof navigator.share === 'function')
  }

  async share({ title, text, files = [] }: SharedContent): Promise<ShareOutcome> {
    const content = { ...(title && { title }), ...(text && { text }), ...(files.length && { files: [...files] }) }
    try {
      if (navigator.canShare?.(content)) {
        await navigator.share(content)
        return 'shared'
      }
      if (Capacitor.isNativePlatform()) {
        const lent = await Promise.all(files.map((file) => this.lend(file)))
        await NativeShare.share({ ...content, files: lent })
        return 'shared'
      }
    } catch (error) {
      if (isDismissal(error)) return 'dismissed'
    }
    // A web view has no downloads.
    if (files.length && Capacitor.isNativePlatform()) return 'failed'
    if (files.length) {
      for (const file of files) save(file)
      return 'saved'
    }
    return text && (await this.clipboard.writeText(text)) ? 'copied' : 'failed'
  }

  /** Puts a file where other apps may read it; answers its address. */
  private async lend(file: File): Promise<string> {
    const base64 = base64Of(new Uint8Array(await file.arrayBuffer()))
    return textForm(await this.shell.invoke('lendFile', { name: file.name, base64 }))
  }
}

function isDismissal(error: unknown): boolean {
  return error instanceof Error && (error.name === 'AbortError' || /cancell?ed/i.test(error.message))
}

function save(file: File): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

export const shareSheetProvider = provider<ShareSheet>(
  (get) => new BrowserShareSheet(get(clipboardProvider), get(nativeChannelsProvider).channel('net.kaloran.app/share')),
)
