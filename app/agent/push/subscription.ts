import { callServer, readSessionToken, type ServerCall } from '../../foundation/api'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { onAppEvent } from '../../foundation/events'
import { refreshNativeBusinessAlerts } from '../../foundation/shells/businessAlerts'
import { withTimeLimit } from '../../storage/database/requests'
import { keyBytesOf, type PendingPushResubscription, withPendingPushStore } from './pendingSubscription'
import { acceptedEndpoint, bannerDismissedAt, notePushSync } from './pushStatus'
import { getPermission, isIosDevice, isPushSupported, type PushFailure } from './support'

const BASE = import.meta.env.BASE_URL
const PATH = '/api/v1/notifications'
const AGENT_WITHIN_MS = 15_000

/** A sign-out reloads the page at once and leaves no time to ask for either. */
let sessionToken: string | null = null
let known: PushSubscription | null = null

/** Throws the sentence to show. */
export async function askNotificationServer<Data>(path: string, call: ServerCall): Promise<Data> {
  sessionToken = await readSessionToken()
  if (!sessionToken) throw new Error('Not authenticated')
  const answer = await callServer<Data>(`${PATH}/${path}`, { token: sessionToken, ...call })
  if (!answer.ok) throw new Error(answer.message)
  return answer.data
}

function waitForServiceWorkerReady(): Promise<ServiceWorkerRegistration> {
  const tooLate = isIosDevice()
    ? 'Service worker not ready. Fully close Tavro (swipe up) and open it again from the Home Screen icon.'
    : 'Service worker not ready. Refresh the page and try again.'
  return withTimeLimit(navigator.serviceWorker.ready, AGENT_WITHIN_MS, tooLate)
}

/** The browser holds a subscription, and it is the one that the server has accepted. */
export async function isPushEnabled(): Promise<boolean> {
  if (!isPushSupported() || getPermission() !== 'granted') return false
  try {
    known = await (await waitForServiceWorkerReady()).pushManager.getSubscription()
    return known?.endpoint === acceptedEndpoint.read()
  } catch {
    return false
  }
}

/** The one that exists, unless it was made for another key of the server. */
async function subscribe(): Promise<PushSubscription> {
  const [{ pushManager }, { publicKey }] = await Promise.all([
    waitForServiceWorkerReady(),
    askNotificationServer<{ publicKey?: string }>('vapid-public-key', {
      token: null,
      fallback: 'Failed to get VAPID key',
    }),
  ])
  if (!pushManager) throw new Error('PushManager not available')
  if (!publicKey) throw new Error('VAPID public key not configured')
  const key = keyBytesOf(publicKey)
  const existing = await pushManager.getSubscription()
  if (existing && new Uint8Array(existing.options.applicationServerKey ?? []).join() === key.join())
    return existing

  const anew = async () => {
    await (await pushManager.getSubscription())?.unsubscribe().catch(() => undefined)
    return pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key })
  }
  return anew().catch(error => {
    if (['InvalidStateError', 'NotAllowedError'].includes(error?.name)) return anew()
    throw error
  })
}

async function sendSubscriptionToServer(
  subscription: PushSubscriptionJSON,
  oldEndpoint: string | null,
): Promise<void> {
  const { endpoint = null, keys, expirationTime } = subscription
  await askNotificationServer('subscribe', {
    body: {
      endpoint,
      keys,
      expirationTime,
      oldEndpoint: oldEndpoint === endpoint ? null : oldEndpoint,
      pwaBasePath: BASE,
    },
    fallback: 'Failed to save subscription',
  })
  acceptedEndpoint.write(endpoint)
}

async function completePendingPushResubscribe(): Promise<void> {
  const pending = await withPendingPushStore<PendingPushResubscription | undefined>('readonly', store =>
    store.get(BASE),
  )
  if (!pending?.subscription?.endpoint) return
  await sendSubscriptionToServer(pending.subscription, pending.oldEndpoint)
  await withPendingPushStore('readwrite', store => store.delete(BASE))
}

/** Brings the server's copy of this device's subscription up to date. Only a reason that ends in "enable" may ask the user. */
export async function ensurePushSync(reason: string): Promise<{ ok: true } | PushFailure> {
  if (!isPushSupported()) return { ok: false, code: 'unsupported' }
  // Before any other wait: a browser asks only right after a press.
  const mayAsk = /(^|-)enable$/.test(reason) && getPermission() === 'default'
  const permission = mayAsk ? await Notification.requestPermission() : getPermission()
  if (permission !== 'granted')
    return { ok: false, code: permission === 'denied' ? 'permission-denied' : 'no-permission' }

  const failed = (code: string, error: string): PushFailure => {
    notePushSync(reason, { lastError: error })
    return { ok: false, code, error }
  }
  try {
    await completePendingPushResubscribe().catch(() => undefined)
    const subscription = await subscribe()
    const { endpoint } = subscription
    known = subscription
    const former = acceptedEndpoint.read()
    await sendSubscriptionToServer(subscription.toJSON(), former)
    const { endpoints } = await askNotificationServer<{ endpoints: string[] }>('subscription-status', {
      fallback: 'Failed to check subscription status',
    })
    if (!endpoints.includes(endpoint))
      return failed('server-mismatch', 'Subscription not confirmed by server')
    if (former !== endpoint) bannerDismissedAt.remove()
    notePushSync(reason, { endpoint })
    return { ok: true }
  } catch (error) {
    return failed('subscribe-failed', errorMessage(error) || 'Subscribe failed')
  }
}

/** Throws the sentence to show. */
export async function sendTestPush(): Promise<void> {
  const body = { title: 'Test', body: 'Push notification test' }
  await askNotificationServer('send', { body, fallback: 'Failed to send test' })
  setTimeout(() => refreshNativeBusinessAlerts().catch(() => undefined), 3_000)
}

/** The next person at a shared till must not read the owner's sales. */
function unsubscribeFromPush(): void {
  const endpoint = acceptedEndpoint.read()
  acceptedEndpoint.remove()
  // This half needs no network. The next sign-in subscribes again by itself.
  known?.unsubscribe().catch(() => undefined)
  if (!endpoint || !sessionToken) return
  const path = `${PATH}/unsubscribe?endpoint=${encodeURIComponent(endpoint)}`
  void callServer(path, { method: 'POST', token: sessionToken, keepalive: true })
}

/** Runs while somebody is signed in. */
export function keepPushInStep(): (() => void) | undefined {
  if (!isPushSupported()) return
  const end = new AbortController()
  const { signal } = end
  // Without a network the sync does not get as far as the subscription, which a sign-out has to know.
  void isPushEnabled()
  void ensurePushSync('app-login')
  document.addEventListener(
    'visibilitychange',
    () => document.hidden || ensurePushSync('visibility-visible'),
    { signal },
  )
  navigator.serviceWorker.addEventListener(
    'message',
    ({ data }) => data?.type === 'push-subscription-changed' && ensurePushSync(data.type),
    { signal },
  )
  const stopListening = onAppEvent('sessionEnded', unsubscribeFromPush)
  return () => {
    end.abort()
    stopListening()
  }
}
