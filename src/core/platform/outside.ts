import { Capacitor } from '@capacitor/core'
import { provider } from '../container.ts'
import { parseUrl } from '../net/hosts.ts'

/** Opens an address in the browser or the store app, never inside this one; answers whether it could. */
export type OpenOutside = (address: string) => boolean

/** Scripts and local files would run with the rights of this page. */
const allowedSchemes = ['https:', 'http:', 'mailto:', 'tel:', 'market:', 'itms-apps:', 'ms-windows-store:']

const openInBrowser: OpenOutside = (address) => {
  if (!allowedSchemes.includes(parseUrl(address)?.protocol ?? '')) return false
  const opened = window.open(address, '_blank')
  if (opened) opened.opener = null
  // The shell hands the address to the system and has no window to show for it.
  return opened !== null || Capacitor.isNativePlatform()
}

export const openOutsideProvider = provider<OpenOutside>(() => openInBrowser)
