/*
 * Keeps on this device what is known about its push subscription: the accepted endpoint, when the
 * banner was dismissed, and the outcome of the last sync.
 */
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'

const DISMISSED_FOR_MS = 7 * 24 * 3_600_000

/** The endpoint that the server accepted last. */
export const acceptedEndpoint = deviceSetting(lsColon('push_endpoint'), stored =>
  typeof stored === 'string' ? stored : null,
)

/**
 * Anything but a number is read as 0, which lies far more than seven days back.
 */
export const bannerDismissedAt = deviceSetting(lsColon('push_banner_dismissed_at'), stored =>
  typeof stored === 'number' ? stored : 0,
)

export const wasPushBannerDismissedRecently = () => Date.now() - bannerDismissedAt.read() < DISMISSED_FOR_MS

/** How the last sync went, for whoever looks into a device that gets nothing. */
const status = deviceSetting(lsColon('push_subscription_store'), (stored): object => ({
  endpoint: null,
  ...Object(stored),
}))

/**
 * The outcome is spread last: a success clears the former error, while a failure overwrites the
 * null and leaves the endpoint of an earlier success.
 */
export function notePushSync(reason: string, outcome: { endpoint: string } | { lastError: string }): void {
  const now = new Date().toISOString()
  const serverConfirmed = 'endpoint' in outcome
  status.write({
    ...status.read(),
    ...{ serverConfirmed, lastSyncAt: now, lastSyncReason: reason },
    ...{ lastError: null, lastErrorAt: serverConfirmed ? null : now },
    ...outcome,
  })
}
