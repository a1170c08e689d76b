/**
 * Loads code that the app asks for later. Browsers remember a file that did not come, and never ask for it again while
 * the page stands: under another address they do.
 */
export async function fetchCode<T>(load: () => Promise<T>): Promise<T> {
  try {
    return await load()
  } catch (error) {
    const [address] = /https?:\S+\.js\b/.exec(`${error}`) ?? []
    if (!address) throw error
    return import(/* @vite-ignore */ `${address}?again=${Date.now()}`)
  }
}
