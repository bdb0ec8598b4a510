/*
 * Sorts, names and labels outbox data for the queue cards, without state or requests. Liveness
 * decides a device's group, and the row key decides which preview rows are the same. Whether a row
 * has failed settles both its block and its status.
 */
import type {
  OutboxBranchRow,
  OutboxDeviceSnapshot,
  OutboxPreviewItem,
} from '../../../../common/console/people'
import { sumOf } from '../../../../common/money'

/**
 * Being online is not enough: figures from a stored snapshot are treated as last known, not as
 * live.
 */
export const isLiveDevice = (device: OutboxDeviceSnapshot) => device.is_online && !device.from_snapshot

/** The branches with their live devices, or with the others. One that has both stands in both, each with its sums. */
export function branchesWith(rows: OutboxBranchRow[], isLive: boolean): OutboxBranchRow[] {
  return rows.flatMap(row => {
    const devices = row.devices.filter(device => isLiveDevice(device) === isLive)
    const pending_rows = sumOf(devices, device => device.outbox_pending)
    const error_rows = sumOf(devices, device => device.outbox_error)
    // An empty array makes `flatMap` drop the branch. Otherwise the copy carries the group's own
    // devices and sums, and the row passed in stays unchanged.
    return devices.length > 0 ? { ...row, devices, pending_rows, error_rows } : []
  })
}

/**
 * Also the React key of a row. Rows with neither id are told apart by their contents, so two with
 * the same entity, action and label count as one.
 */
export const keyOfRow = (row: OutboxPreviewItem) =>
  row.outbox_id || row.local_id || [row.entity, row.entity_id, row.action, row.label].join(':')

export const hasFailed = (row: OutboxPreviewItem) => row.st.toLowerCase() === 'error'

export function splitOutboxPreview(rows: OutboxPreviewItem[]) {
  // Keeps the first row of each key, so the blocks hold no duplicates and React gets distinct
  // keys.
  const once = rows.filter(
    (row, index) => rows.findIndex(other => keyOfRow(other) === keyOfRow(row)) === index,
  )
  // The keys are the headings `Device` prints, in this order.
  return { Pending: once.filter(row => !hasFailed(row)), Failed: once.filter(hasFailed) }
}

/**
 * Failure wins over a missing server id. The missing id is recognised by the flag or by wording in
 * the label or message, and any other row shows its own state in capitals, or PENDING if it has
 * none.
 */
export function statusOf(row: OutboxPreviewItem): string {
  if (hasFailed(row)) return 'FAILED'
  const isWaiting =
    row.needs_server_id || /NO SERVER ID/i.test(row.label) || /(no|waiting for) server_id/i.test(row.msg)
  return isWaiting ? 'NO SERVER ID' : (row.st || 'pending').toUpperCase()
}

/**
 * "NO SERVER ID · Bill 7" becomes "Bill 7", as `statusOf` already shows that part in the badge.
 */
export const labelOf = (row: OutboxPreviewItem) => row.label.replace(/^NO SERVER ID\s*·?\s*/i, '')

/**
 * The stored JSON is used as it is when there is one. Otherwise the remaining fields are written
 * out, without the three taken apart here.
 */
export function outboxRowDetailText({
  detail_json,
  needs_server_id,
  error_status,
  ...facts
}: OutboxPreviewItem): string {
  return detail_json || JSON.stringify(facts, null, 2)
}

export const nameOf = (person: Pick<OutboxDeviceSnapshot, 'full_name' | 'username' | 'user_id'>) =>
  person.full_name || person.username || `User ${person.user_id}`
