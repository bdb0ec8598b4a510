/*
 * Gathers the signed-in shop, the device's identity and the state of its outbox into one heartbeat
 * message, reading storage anew at each call.
 */
import { authService } from '../../auth/authService'
import { findPosDeviceId, findTillKey } from '../../foundation/device'
import { getOutboxCounts } from '../../storage/outbox/outbox'
import { getOutboxHeartbeatPreview } from '../../storage/outbox/outboxPreview'

const ROWS_SHOWN = 15

/** What the device tells of itself: where it works and what waits in its outbox. */
export async function readHeartbeat(): Promise<{ type: 'heartbeat'; [field: string]: unknown }> {
  const [{ pending, error }, outbox_preview] = await Promise.all([
    getOutboxCounts(),
    getOutboxHeartbeatPreview(ROWS_SHOWN),
  ])
  const { business_id, branch_id } = authService.user ?? {}
  // When nobody is signed in, both ids are undefined and spread to nothing, so the fields are
  // absent from the message instead of being sent as null.
  return {
    type: 'heartbeat',
    timestamp: new Date().toISOString(),
    client_device_id: findPosDeviceId(),
    till_key: findTillKey(),
    outbox_pending: pending,
    outbox_error: error,
    outbox_preview,
    ...(business_id && { business_id }),
    ...(branch_id && { branch_id }),
  }
}
