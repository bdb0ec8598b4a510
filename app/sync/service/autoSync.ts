import type { SessionUser } from '../../auth/types'
import { onAppEvent } from '../../foundation/events'
import { usesBundledNativeUi } from '../../foundation/shells/pageBridge'
import { isUiBusy } from '../../storage/database/busy'
import { getOutboxCounts } from '../../storage/outbox/outbox'
import { pullBusiness, pullClient } from '../pull/pullClient'
import { pushOutbox } from '../push/pushOutbox'
import { webSocketService } from '../realtime/webSocketService'
import { followBusiness, syncV3Client } from '../stream/client'
import { makeRoomFor } from './makeRoom'
import { followReplacements } from './replaceLocalData'
import { syncService } from './syncService'

const PUSH_EVERY_MS = 10_000
/** A whole pass also looks for what this device has lost. It is in no hurry, and never runs during a bill. */
const PASS_EVERY_MS = 5 * 60_000
/** What is changed in one go is sent in one go, and a network that comes and goes is waited for. */
const GATHER_MS = 400

const isVisible = () => document.visibilityState === 'visible'

/** Keeps this device and the server in step while somebody is at work. Gives the function that ends it. */
export function startAutoSync(user: SessionUser): () => void {
  const end = new AbortController()
  const { signal } = end
  makeRoomFor(user)
    .catch(error => console.warn('[Sync] The data of the former user could not be cleared:', error))
    .then(() => {
      if (!signal.aborted) follow(user, signal)
    })
  return () => end.abort()
}

function follow(user: SessionUser, signal: AbortSignal): void {
  const push = () => void pushOutbox()
  const sync = () => {
    push()
    void syncV3Client.ensureRunning(user)
    pullClient.wake()
  }
  const pushSoon = gathered(push, signal)
  const syncSoon = gathered(sync, signal)
  const syncWhenVisible = () => (isVisible() ? syncSoon() : void registerBackgroundSync().catch(() => {}))

  const timer = setInterval(() => isVisible() && push(), PUSH_EVERY_MS)
  const passes = setInterval(() => isVisible() && !isUiBusy() && syncService.syncNow(), PASS_EVERY_MS)
  const stops = [
    onAppEvent('outboxChange', detail => {
      // The push tells of itself, too.
      if (!detail?.sent && !detail?.pushFinished) pushSoon()
    }),
    followBusiness(user),
    pullBusiness(user),
    followReplacements(),
    // A server that was down comes back without any word from the browser.
    webSocketService.onStatusChange(() => webSocketService.getStatus().connected && syncSoon()),
  ]
  signal.addEventListener('abort', () => {
    clearInterval(timer)
    clearInterval(passes)
    for (const stop of stops) stop()
  })

  window.addEventListener('online', syncSoon, { signal })
  window.addEventListener('pageshow', event => event.persisted && syncSoon(), { signal })
  document.addEventListener('visibilitychange', syncWhenVisible, { signal })
  const connection = 'connection' in navigator && navigator.connection
  if (connection instanceof EventTarget) connection.addEventListener('change', syncSoon, { signal })
  navigator.serviceWorker?.addEventListener(
    'message',
    ({ data }) => data?.type === 'sync-now' && syncSoon(),
    { signal },
  )
  push()
}

/** Runs once, a moment after the first of several calls. */
function gathered(work: () => void, signal: AbortSignal): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  signal.addEventListener('abort', () => clearTimeout(timer))
  return () => {
    timer ??= setTimeout(() => {
      timer = undefined
      work()
    }, GATHER_MS)
  }
}

/** Asks the browser to wake this page for what is unsent when the network is back. Not every browser can. */
async function registerBackgroundSync(): Promise<void> {
  if (usesBundledNativeUi() || !navigator.serviceWorker || (await getOutboxCounts()).pending === 0) return
  const registration: ServiceWorkerRegistration & { sync?: { register(tag: string): Promise<void> } } =
    await navigator.serviceWorker.ready
  await registration.sync?.register('pos-outbox-sync')
}
