import { provider } from '../container.ts'

export interface Clipboard {
  /** Undefined when the clipboard holds no text or may not be read. */
  readText(): Promise<string | undefined>
  /** Only where that is allowed already: nobody is asked for a permission. */
  readTextUnasked(): Promise<string | undefined>
  /**
   * Answers whether the text is in the clipboard now. One that is still on its way is handed over as a promise: some
   * browsers take nothing after the tap itself.
   */
  writeText(text: string | Promise<string>): Promise<boolean>
}

const plain = (text: string) => new Blob([text], { type: 'text/plain' })

const browserClipboard: Clipboard = {
  async readText() {
    try {
      return (await navigator.clipboard.readText()) || undefined
    } catch {
      return undefined
    }
  },
  async readTextUnasked() {
    try {
      const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })
      return state === 'granted' ? await browserClipboard.readText() : undefined
    } catch {
      return undefined
    }
  },
  async writeText(text) {
    try {
      if (typeof text === 'string') await navigator.clipboard.writeText(text)
      else await navigator.clipboard.write([new ClipboardItem({ 'text/plain': text.then(plain) })])
      return true
    } catch {
      return copySelection(await text)
    }
  },
}

/** The old way, for pages that may not use the clipboard directly. */
function copySelection(text: string): boolean {
  const field = document.createElement('textarea')
  field.value = text
  field.style.position = 'fixed'
  field.style.opacity = '0'
  document.body.append(field)
  field.select()
  try {
    return document.execCommand('copy')
  } finally {
    field.remove()
  }
}

export const clipboardProvider = provider<Clipboard>(() => browserClipboard)
