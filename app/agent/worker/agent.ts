import { findFile, makeCopy, repairCopy, switchToCopy } from './copy'
import { entryPage, reloadedPage } from './pages'
import { precacheProgress, reportProgress } from './progress'
import { openNotification, showPush, subscribeAgain } from './push'
import { addressOf, agent, BASE, files, tellWindows } from './scope'

const addresses = new Set(files.map(addressOf))

agent.addEventListener('install', event => {
  leaveOutOtherRequests(event)
  event.waitUntil(install())
})
agent.addEventListener('activate', event => event.waitUntil(activate()))

/**
 * An agent makes way for its successor only in a moment without any request, and a till at work asks the server all the
 * time. What the copy does not hold therefore passes by. The library types lack this, and so do older browsers.
 */
function leaveOutOtherRequests(event: ExtendableEvent): void {
  const isElsewhere = { not: { urlPattern: `${BASE}*` } }
  const condition = { or: [isElsewhere, { urlPattern: `${BASE}version.json` }] }
  const { addRoutes } = event as { addRoutes?: (rule: object) => Promise<void> }
  addRoutes?.call(event, { condition, source: 'network' }).catch(() => undefined)
}

async function install(): Promise<void> {
  // An earlier kind of agent kept this file too and would never notice an update: it is replaced at once.
  const isOldKind = await caches.match(`${BASE}version.json`, { ignoreSearch: true })
  if (isOldKind) agent.skipWaiting()
  await makeCopy()
}

async function activate(): Promise<void> {
  await switchToCopy().catch(() => undefined)
  await agent.clients.claim()
}

agent.addEventListener('fetch', event => {
  const { request } = event
  const address = withoutCampaign(request.url)
  if (request.method !== 'GET' || !address.startsWith(agent.location.origin + BASE)) return

  const isFile = addresses.has(address) && address !== agent.location.origin + BASE
  if (request.mode === 'navigate' && !isFile) {
    const isReload = request.cache === 'reload' || request.cache === 'no-cache'
    event.respondWith(isReload ? reloadedPage(request.url) : entryPage())
  } else if (addresses.has(address) || address.startsWith(`${agent.location.origin + BASE}assets/`)) {
    // Also files that are not of this version: a window that was opened before an update loads its own screens.
    event.respondWith(findFile(address).then(file => file ?? fetch(request)))
  }
})

/** Links from advertisements carry marks that do not change the page. */
function withoutCampaign(address: string): string {
  const url = new URL(address)
  url.hash = ''
  for (const name of [...url.searchParams.keys()]) {
    if (name === 'fbclid' || name.startsWith('utm_')) url.searchParams.delete(name)
  }
  return url.href
}

agent.addEventListener('message', event => {
  const reply = (message: object) => (event.ports[0] ?? event.source)?.postMessage(message)
  switch (event.data?.type) {
    case 'SKIP_WAITING':
      agent.skipWaiting()
      break
    case 'GET_PRECACHE_PROGRESS':
      reply(precacheProgress())
      break
    case 'FILL_PRECACHE':
      event.waitUntil(repairCopy().then(count => reply({ type: 'PRECACHE_FILLED', ...count })))
  }
})

/** The browser has a network again and lets the application send what waits. The library types lack this event. */
agent.addEventListener('sync' as 'message', event => {
  const { tag } = event as unknown as { tag: string }
  if (tag === 'pos-outbox-sync') event.waitUntil(tellWindows({ type: 'sync-now' }))
})

agent.addEventListener('push', event => event.waitUntil(showPush(event.data)))
agent.addEventListener('notificationclick', event => event.waitUntil(openNotification(event.notification)))
agent.addEventListener('pushsubscriptionchange', event =>
  event.waitUntil(subscribeAgain(event.oldSubscription?.endpoint ?? null)),
)

reportProgress()
