/*
 * Tells the Android shell whose alerts to show and brings its answers back to the page as events.
 * Who is signed in comes from a source that start-up sets. A request made here goes as a message
 * to the page bridge, and its answer arrives separately as `tavroNativePushStatus`, so a caller
 * that wants the result has to listen for it. Refreshing and renewing call the shell directly and
 * report no status.
 */
import { getOrCreatePosDeviceId } from '../device'
import { errorMessage } from '../errors/errorMessage'
import { emitAppEvent, onAppEvent } from '../events'
import type { PushStatus } from './contract'
import { nativeDevice, supportsBusinessAlerts } from './nativeDevice'

// The Android shell shows a business's alerts also while the application is closed. It has to know for whom.

export type AlertSession = {
  userId: string | number
  businessId?: string | number | null
  getToken: () => Promise<string | null>
}

/**
 * Until a source is set nobody counts as signed in, so a renewal before that turns the shell's
 * alerts off.
 */
let readSession: () => Promise<AlertSession | null> = async () => null

/** Start-up hands over who is signed in. */
export function setAlertSessionSource(source: () => Promise<AlertSession | null>): void {
  readSession = source
}

async function alertUser(session: AlertSession) {
  return {
    userId: String(session.userId),
    token: await session.getToken(),
    businessId: String(session.businessId ?? ''),
    deviceId: getOrCreatePosDeviceId(),
  }
}

async function askForStatus(mode: 'status' | 'enable'): Promise<PushStatus> {
  const session = await readSession()
  if (!session) return { enabled: false }
  // Asking for the status needs only the user's id; a token is fetched for enabling alone.
  return mode === 'status'
    ? nativeDevice.businessAlertsStatus({ userId: String(session.userId) })
    : nativeDevice.enableBusinessAlerts(await alertUser(session))
}

/** The answer comes as the event `tavroNativePushStatus`, a failure too. */
export async function reportPushStatus(mode: 'status' | 'enable'): Promise<void> {
  const status = await askForStatus(mode).catch((error: unknown) => ({
    enabled: false,
    error: errorMessage(error),
  }))
  emitAppEvent('tavroNativePushStatus', status)
}

export async function refreshNativeBusinessAlerts(): Promise<void> {
  // A hidden or offline page skips the refresh without an error, and nothing here makes up for it
  // later.
  if (!supportsBusinessAlerts() || document.hidden || !navigator.onLine) return
  const session = await readSession()
  if (!session) return
  await nativeDevice.refreshBusinessAlerts({
    userId: String(session.userId),
    deviceId: getOrCreatePosDeviceId(),
  })
}

/** Alerts follow the session: they end with it. */
export async function renewNativeBusinessAlerts(): Promise<void> {
  // Offline nothing changes, so a sign-out without a connection leaves the alerts on until a later
  // call.
  if (!supportsBusinessAlerts() || !navigator.onLine) return
  const session = await readSession()
  if (session) await nativeDevice.renewBusinessAlerts(await alertUser(session))
  else await nativeDevice.disableBusinessAlerts()
}

export function shouldShowNativePushUI(): boolean {
  // A bridge that doesn't state `supportsNativePush` counts as able; only an explicit false rules
  // it out.
  return !!window.TavroNativeBridge && window.TavroNativeBridge.supportsNativePush !== false
}

function post(message: 'push:enable' | 'push:status'): boolean {
  if (!shouldShowNativePushUI()) return false
  window.TavroNativeBridge?.postMessage(message)
  return true
}

export const enableNativePush = () => post('push:enable')
export const queryNativePushStatus = () => post('push:status')

export function listenNativePushStatus(callback: (status: PushStatus) => void): () => void {
  return onAppEvent('tavroNativePushStatus', status => callback(status ?? {}))
}

/** Where the shell shows alerts itself the user may first have to answer its questions, hence the long wait. */
export function waitForNativePushStatus(
  timeoutMs = supportsBusinessAlerts() ? 90_000 : 8_000,
): Promise<PushStatus> {
  // The first status event settles this, whatever caused it. Running out of time also resolves,
  // with an error in the status, so callers needn't catch a rejection.
  return new Promise(resolve => {
    const finish = (status: PushStatus) => {
      clearTimeout(timer)
      stopListening()
      resolve(status)
    }
    const timer = setTimeout(() => finish({ enabled: false, error: 'Timed out' }), timeoutMs)
    const stopListening = listenNativePushStatus(finish)
    // Asked only after listening has begun, so that a quick answer isn't missed. Where the shell
    // shows alerts itself, a status answer could end the wait before the user has decided.
    if (!supportsBusinessAlerts()) queryNativePushStatus()
  })
}
