/**
 * Describes who is online, which unsent changes wait on their devices, and who has registered.
 * Sessions hang under their user, and waiting changes under their device and its branch. Most of
 * it is types alone; `toPreviewItem` is the one step that runs, and it forces whatever a device
 * sent into a fixed shape.
 */
export interface OnlineSessionRecord {
  session_id: string
  device: string
  platform: string
  ip: string | null
  connected_at: string
  heartbeat_at: string
  outbox_pending: number
  outbox_error: number
}

export interface OnlineUserRecord {
  user_id: number
  full_name: string | null
  username: string
  business_name: string | null
  branch_name: string | null
  role: string | null
  is_online: boolean
  last_seen_at: string
  session_count: number
  /** The devices that are online, or the last one of somebody who is not. */
  sessions: OnlineSessionRecord[]
}

/**
 * Both the type and the copying at run time follow this list: a name added here appears in both,
 * and what a device sends under other names is dropped.
 */
const PREVIEW_TEXTS = [
  'st',
  'label',
  'msg',
  'server_error',
  'outbox_id',
  'local_id',
  'entity',
  'action',
  'entity_id',
  'error_status',
  'created_at',
  'updated_at',
  'detail_json',
] as const

/** A waiting change as its device describes it. */
export type OutboxPreviewItem = Record<(typeof PREVIEW_TEXTS)[number], string> & { needs_server_id: boolean }

/** Any device may send anything, and the console must still be able to draw it. */
export function toPreviewItem(sent: unknown): OutboxPreviewItem {
  // `Object` turns null and undefined into an empty object, so even those give a full item of
  // empty texts.
  const row = Object(sent)
  // Numbers become text, 7 turning into "7"; objects, booleans and missing values become ''. The
  // cut bounds how much one field can hold.
  const textOf = (value: unknown) =>
    ['string', 'number'].includes(typeof value) ? String(value).slice(0, 12_000) : ''
  const texts = Object.fromEntries(PREVIEW_TEXTS.map(name => [name, textOf(row[name])]))
  // Only a real `true` counts; 1 or "true" gives false.
  return { ...texts, needs_server_id: row.needs_server_id === true } as OutboxPreviewItem // made from its names
}

export interface OutboxDeviceSnapshot {
  user_id: number
  session_id: string
  full_name: string | null
  username: string
  device: string
  is_online: boolean
  from_snapshot: boolean
  last_seen_at: string
  outbox_pending: number
  outbox_error: number
  outbox_preview: OutboxPreviewItem[]
}

export interface OutboxBranchRow {
  branch_id: number | null
  branch_name: string | null
  pending_rows: number
  error_rows: number
  devices: OutboxDeviceSnapshot[]
}

export interface PlatformPresence {
  online_count: number
  users: OnlineUserRecord[]
  outbox_pending_by_branch: OutboxBranchRow[]
}

export interface Registration {
  id: number
  full_name: string | null
  username: string
  email: string
  phone: string | null
  created_at: string
  businesses: { id: number; business_name: string; phone: string | null }[]
}
