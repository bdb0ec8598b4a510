import {
  composeNotification,
  type PushPayload,
  resolveNotificationAddress,
  tagOf,
} from '../push/notificationRules'
import { keyBytesOf, type PendingPushResubscription, withPendingPushStore } from '../push/pendingSubscription'
import { agent, BASE, tellWindows } from './scope'

const place = { origin: agent.location.origin, base: BASE }
/** A window that stays silent is loaded anew, so a busy till gets its time. */
const ANSWER_WITHIN_MS = 5_000

let shownLast: Promise<void> = Promise.resolve()
let lastTime = 0

/** One after the other: two that read the same list would each drop the other's item. */
export function showPush(data: PushMessageData | null): Promise<void> {
  shownLast = shownLast
    .then(() => show(readPayload(data)))
    .catch(error => console.error('[SW] Push showNotification error:', error))
  return shownLast
}

function readPayload(data: PushMessageData | null): PushPayload {
  try {
    return data?.json() ?? {}
  } catch {
    return {}
  }
}

async function show(payload: PushPayload): Promise<void> {
  const { registration } = agent
  // The time is the tag of a message without one, and two of them must not replace each other.
  lastTime = Math.max(Date.now(), lastTime + 1)
  const shown =
    (await registration.getNotifications?.({ tag: tagOf(payload, lastTime) }).catch(() => [])) ?? []
  const { title, ...options } = composeNotification(payload, shown, place, lastTime)
  for (const former of shown) former.close()
  await registration.showNotification(title, options)
}

/** An open window shows the page by itself and keeps the bill on its till. */
export async function openNotification(notification: Notification): Promise<void> {
  notification.close()
  const url = resolveNotificationAddress(notification.data?.url, place)
  const rank = (window: WindowClient) =>
    (window.visibilityState === 'visible' ? 4 : 0) + (window.focused ? 2 : 0)
  // Windows of other folders belong to other applications, and may hold a bill as well.
  const [window] = (await agent.clients.matchAll({ type: 'window', includeUncontrolled: true }))
    .filter(one => one.url.startsWith(place.origin + BASE))
    .sort((a, b) => rank(b) - rank(a))
  if (window && url.startsWith(place.origin + BASE)) {
    await window.focus().catch(() => undefined)
    if ((await askToOpen(window, url)) || (await window.navigate(url).catch(() => null))) return
  }
  await agent.clients.openWindow(url)
}

function askToOpen(window: WindowClient, url: string): Promise<boolean> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => resolve(true)
    setTimeout(() => resolve(false), ANSWER_WITHIN_MS)
    window.postMessage({ type: 'OPEN_NOTIFICATION', url }, [port2])
  })
}

/** The browser has ended the subscription. */
export async function subscribeAgain(oldEndpoint: string | null): Promise<void> {
  const publicKey = await fetch('/api/v1/notifications/vapid-public-key', {
    headers: { Accept: 'application/json' },
  })
    .then(async answer => answer.ok && (await answer.json()).publicKey)
    .catch(() => null)
  if (!publicKey) return
  try {
    const options = { userVisibleOnly: true, applicationServerKey: keyBytesOf(publicKey) }
    const subscription = (await agent.registration.pushManager.subscribe(options)).toJSON()
    const notifiedClient =
      (await agent.clients.matchAll({ type: 'window', includeUncontrolled: true })).length > 0
    const pending: PendingPushResubscription = {
      subscription,
      oldEndpoint,
      notifiedClient,
      savedAt: Date.now(),
    }
    await withPendingPushStore('readwrite', store => store.put(pending, BASE)).catch(() => undefined)
    await tellWindows({ type: 'push-subscription-changed', subscription, oldEndpoint })
  } catch (error) {
    console.error('[SW] pushsubscriptionchange failed:', error)
  }
}
