import { findFile } from './copy'
import { agent, BASE, version } from './scope'

const VERSION_LIMIT_MS = 4_000
const PAGE_LIMIT_MS = 8_000
const INSTALL_LIMIT_MS = 20_000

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
 * The user reloads: if the server runs another version, the page comes from there, and the agent of that version takes
 * over as soon as it has its whole copy. Without a quick answer the page comes from the copy as always.
 */
export async function reloadedPage(event: FetchEvent): Promise<Response> {
  if (!navigator.onLine || !(await isOtherVersionOffered())) return entryPage()
  try {
    const page = await fetch(event.request.url, {
      cache: 'reload',
      credentials: 'same-origin',
      signal: AbortSignal.timeout(PAGE_LIMIT_MS),
    })
    if (!page.ok || page.redirected) return entryPage()
    event.waitUntil(activateNextAgent())
    return page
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

async function activateNextAgent(): Promise<void> {
  const { registration } = agent
  await registration.update().catch(() => undefined)
  const { installing } = registration
  if (!registration.waiting && installing) await installed(installing)
  registration.waiting?.postMessage({ type: 'SKIP_WAITING' })
}

function installed(worker: ServiceWorker): Promise<void> {
  return new Promise(resolve => {
    setTimeout(resolve, INSTALL_LIMIT_MS)
    worker.addEventListener('statechange', () => {
      if (worker.state !== 'installing') resolve()
    })
  })
}
