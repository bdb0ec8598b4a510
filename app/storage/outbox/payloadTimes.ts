import { isBlank } from '../../../common/text/cleanText'
import type { OutboxEntry } from '../database/schema'

type Payload = Record<string, unknown>

const listFields = ['items', 'sale_items', 'refund_items', 'payments', 'lines']

/**
 * Gives a payload and its nested lines the times that the server requires of every record. Times that are already
 * there stay: they say when something happened, not when it was queued.
 */
export function stampOutboxPayloadTimes(
  payload: Payload | null | undefined,
  { action, now }: { action?: OutboxEntry['action']; now: string },
): Payload {
  if (!isRecord(payload)) return payload ?? {}
  const stamped = stampTimes(payload, now, action === undefined || action === 'create')
  for (const field of listFields) {
    const lines = stamped[field]
    if (!Array.isArray(lines)) continue
    const linesNow = String(stamped.updated_at)
    stamped[field] = lines.map(line => (isRecord(line) ? stampTimes(line, linesNow, true) : line))
  }
  return stamped
}

function stampTimes(record: Payload, now: string, isNew: boolean): Payload {
  const stamped = { ...record }
  if (isBlank(record.updated_at)) {
    const known = [record._local_updated_at, record.created_at].find(time => !isBlank(time))
    stamped.updated_at = String(known ?? now).trim()
  }
  if (isNew && isBlank(record.created_at)) stamped.created_at = stamped.updated_at
  return stamped
}

export function isRecord(value: unknown): value is Payload {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
