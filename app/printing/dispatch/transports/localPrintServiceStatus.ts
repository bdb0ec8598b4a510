/*
 * Asks the print service at the configured address whether it is online and which printers it has,
 * and turns each failure into a reason with a sentence to show. What can be told without a request
 * is settled first: a native bundle, an insecure page, a network permission that is missing. Then
 * /status is requested under a time limit, and if that request fails, the permission is read once
 * more to tell a blocked request from a silent service.
 */
import { isLoopbackHost } from '../../../../common/text/publicOrigin'
import type { PrinterRole } from '../../printers/printer'
import { callService, getLocalhostPrintServerUrl, readAddress } from './localPrintService'

const CHECK_PATIENCE_MS = 8_000
/** The browser may be asking the user for permission meanwhile. */
const ASKED_PATIENCE_MS = 60_000

export type LocalPrintServiceStatus =
  | { online: true; pos_printer: boolean; barcode_printer: boolean }
  | { online: false; reason: OfflineReason; message: string }

type OfflineReason =
  | 'native-app'
  | 'insecure-context'
  | 'permission-denied'
  | 'permission-required'
  | 'http-error'
  | 'invalid-response'
  | 'cancelled'
  | 'timeout'
  | 'unreachable'

const offline = (reason: OfflineReason, message: string): LocalPrintServiceStatus => ({
  online: false,
  reason,
  message,
})

const BLOCKED = offline(
  'permission-denied',
  "Local printer access is blocked. In this site's browser settings, allow Local network / Loopback network access, then click Connect / Refresh.",
)

/**
 * A check that has not come back yet (null) counts as no printer, just like an offline service.
 */
export const serviceHasPrinter = (service: LocalPrintServiceStatus | null, role: PrinterRole) =>
  !!service?.online && (role === 'receipt' ? service.pos_printer : service.barcode_printer)

interface StatusCheck {
  /** The user asked for it: the browser may ask him in turn. */
  requestPermission?: boolean
  signal?: AbortSignal
}

export async function getLocalhostPrintServerStatus({
  requestPermission = false,
  signal,
}: StatusCheck = {}): Promise<LocalPrintServiceStatus> {
  const place = readAddress(getLocalhostPrintServerUrl())
  const { host } = place
  const space = isLoopbackHost(host) ? 'loopback' : 'local'
  if (window.__TAVRO_NATIVE_BUNDLE__) {
    return offline('native-app', 'Use Android printers in Printer Settings.')
  }
  if (!window.isSecureContext) {
    return offline('insecure-context', 'Open Tavro over HTTPS to allow local printer access.')
  }
  // An 'unknown' permission does not stop the check: a browser that knows none of the names still
  // gets to try the request.
  if (!requestPermission && !isLoopbackHost(location.hostname)) {
    const permission = await networkPermission(space)
    if (permission === 'denied') return BLOCKED
    // The request could make the browser ask, and here the user has not clicked anything yet.
    if (permission === 'prompt') {
      return offline(
        'permission-required',
        'Click Connect / Refresh and allow local printer access if your browser asks.',
      )
    }
  }
  // Kept apart from the caller's signal, so that `limit.aborted` can later tell a timeout from
  // other failures.
  const limit = AbortSignal.timeout(requestPermission ? ASKED_PATIENCE_MS : CHECK_PATIENCE_MS)
  try {
    const ends = signal ? AbortSignal.any([signal, limit]) : limit
    const response = await callService(place, '/status', { signal: ends })
    if (!response.ok) {
      return offline(
        'http-error',
        `Print helper returned HTTP ${response.status}. Check the helper, then click Connect / Refresh.`,
      )
    }
    // An empty body is parsed as null and ends as 'invalid-response', like a reply without the
    // online status.
    const reply = JSON.parse((await response.text()) || 'null')
    if (reply?.status === 'online') {
      const { pos_printer, barcode_printer } = reply
      return { online: true, pos_printer: Boolean(pos_printer), barcode_printer: Boolean(barcode_printer) }
    }
  } catch (error) {
    // Looked at first, because the joined signal ends the request in the same way for a cancel and
    // for a timeout.
    if (signal?.aborted) return offline('cancelled', 'Connection check cancelled.')
    // A SyntaxError means that something did answer, only not in JSON, so it falls through to
    // 'invalid-response'.
    if (!(error instanceof SyntaxError)) return explainSilence(place, space, limit.aborted)
  }
  return offline(
    'invalid-response',
    'The helper did not report an online printer service. Check the print helper and its configured printers.',
  )
}

async function explainSilence(
  { host, port }: ReturnType<typeof readAddress>,
  space: string,
  isLate: boolean,
) {
  // A blocked request fails much like an unreachable one, and the user may have refused while it
  // was running.
  if ((await networkPermission(space)) === 'denied') return BLOCKED
  if (isLate) {
    return offline(
      'timeout',
      'Connection check timed out. Check the browser permission prompt and start the print helper, then click Connect / Refresh.',
    )
  }
  return offline(
    'unreachable',
    `Cannot reach the print helper at ${host}:${port}. Start it on this device and allow this site's origin in the helper's CORS settings. If access was blocked, allow Local network / Loopback network in browser site settings.`,
  )
}

/** The permission has had several names. */
async function networkPermission(space: string): Promise<PermissionState | 'unknown'> {
  for (const name of [`${space}-network`, 'local-network-access']) {
    try {
      // The `await` has to stay inside the `try`: an unknown name rejects the promise, and only
      // here does that lead on to the next name.
      return (await navigator.permissions.query({ name: name as PermissionName })).state // newer than the type
    } catch {
      // This browser knows it by the next name, or not at all.
    }
  }
  return 'unknown'
}
