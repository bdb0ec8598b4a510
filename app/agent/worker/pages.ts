import { findFile } from './copy'
import { agent, BASE, version } from './scope'

const VERSION_LIMIT_MS = 4_000
const PAGE_LIMIT_MS = 8_000

/** The entry page out of the copy. The network is asked only where the browser has thrown the copy away. */
export async function entryPage(): Promise<Response> {
  const address = agent.location.origin + BASE
  const stored = await findFile(address)
  return (
    stored ??
    fetch(address).catch(
      () => new Response('Offline', { status: 503, headers: { 'content-type': 'text/plain' } }),
    )
  )
}

/**
 * The user reloads: if the server runs another version, the page comes from there. Once it runs, it registers its own
 * agent and lets it take over; a page that does not start leaves this device with the version that did. Without a
 * quick answer the page comes from the copy as always.
 */
export async function reloadedPage(address: string): Promise<Response> {
  if (!navigator.onLine || !(await isOtherVersionOffered())) return entryPage()
  try {
    const page = await fetch(address, {
      cache: 'reload',
      credentials: 'same-origin',
      signal: AbortSignal.timeout(PAGE_LIMIT_MS),
    })
    return page.ok && !page.redirected ? page : entryPage()
  } catch {
    return entryPage()
  }
}

async function isOtherVersionOffered(): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(VERSION_LIMIT_MS)
    const manifest = await (await fetch(`${BASE}version.json`, { cache: 'no-store', signal })).json()
    // A version that empties the local data is left to the update screen, which asks and sends everything first.
    if (manifest.clearOfflineOnUpdate === true) return false
    const offered = String(manifest.version ?? '').trim()
    return offered !== '' && version.trim() !== '' && offered !== version.trim()
  } catch {
    return false
  }
}
