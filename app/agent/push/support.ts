/*
 * Finds out whether this device can receive push messages and puts into words what is in the way.
 * The checks read the browser's facilities, its permission and its user agent afresh at each call
 * and keep no state. A failed sync comes in as a `PushFailure`, and `formatPushEnableError` turns
 * its code into the sentence for the user, with advice of its own for iOS.
 */
import { shouldShowNativePushUI } from '../../foundation/shells/businessAlerts'
import { isTavroNativeApp } from '../../foundation/shells/pageBridge'

export interface PushFailure {
  ok: false
  code: string
  error?: string
}

const hasPushFacilities = () => 'PushManager' in window && 'Notification' in window

/** The shells have alerts of their own. */
export const isPushSupported = () =>
  !isTavroNativeApp() && 'serviceWorker' in navigator && hasPushFacilities()

/**
 * Null means that the browser has no notifications at all, unlike `default`, where the user can
 * still be asked.
 */
export const getPermission = () => ('Notification' in window ? Notification.permission : null)

/** An iPad calls itself a Mac. */
export const isIosDevice = () =>
  /iPhone|iPad|iPod/i.test(navigator.userAgent) ||
  (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1)

export const isAndroidDevice = () => /Android/i.test(navigator.userAgent)

/** Push works on this device, or its user can be told how to make it work. */
export const isPushOffered = () => isPushSupported() || shouldShowNativePushUI() || isIosDevice()

/**
 * Safari's `standalone` is not in the DOM types, hence the detour through `Reflect`.
 */
const isStandalonePwa = () =>
  Reflect.get(navigator, 'standalone') === true ||
  matchMedia('(display-mode: standalone), (display-mode: fullscreen)').matches

/** What stands between this iPhone and its notifications; null on other devices. */
export function describeIosPushBlock(): string | null {
  if (!isIosDevice()) return null
  if (/CriOS|FxiOS|EdgiOS|OPiOS|DuckDuckGo/i.test(navigator.userAgent))
    return 'On iPhone, push only works in Safari. Open this site in Safari, tap Share → Add to Home Screen, then open Tavro from the Home Screen icon and tap Enable.'
  // This has to come before the test for facilities: iOS offers push only to a Home Screen app, so
  // in a Safari tab the last sentence would ask for an update that changes nothing.
  if (!isStandalonePwa())
    return 'On iPhone, notifications only work in the Home Screen app — not a Safari tab. Tap Share → Add to Home Screen, open Tavro from that icon, then tap Enable.'
  return hasPushFacilities()
    ? null
    : 'This iPhone needs iOS 16.4 or later. Update iOS, delete the old Home Screen icon, add Tavro again from Safari, then open it from the icon.'
}

export function formatPushEnableError({ code, error }: PushFailure): string {
  if (code === 'unsupported')
    return describeIosPushBlock() ?? 'Push notifications are not supported in this browser.'
  if (code === 'permission-denied')
    return isIosDevice()
      ? 'Notifications are blocked. On iPhone go to Settings → Tavro → Notifications → Allow Notifications, then open the Home Screen app again and tap Enable.'
      : 'Notifications are blocked. Enable them in your browser or phone settings.'
  if (code === 'no-permission')
    return isIosDevice()
      ? 'iPhone did not show the Allow prompt. Open Tavro from the Home Screen icon (not Safari), tap Enable, and choose Allow.'
      : 'Notification permission was not granted.'
  // Other codes, such as `server-mismatch`, bring a text of their own.
  return error || 'Could not enable notifications'
}
