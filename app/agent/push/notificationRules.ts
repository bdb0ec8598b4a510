// What the agent shows for a push message. Pure, and without imports: the agent is built apart.

export interface Place {
  origin: string
  /** The application's folder, with a slash at both ends. */
  base: string
}

/** As it comes from the server: any field may be missing. */
export interface PushPayload {
  title?: string
  body?: string
  data?: Record<string, unknown>
  notification_type?: string
  type?: string
  url?: string
  icon?: string
  badge?: string
  tag?: string
  timestamp?: number
  requireInteraction?: boolean
}

/**
 * One line of a group. It travels in the notification's `data` and comes back untyped, so
 * `readNotificationItems` checks its fields again.
 */
interface Item {
  title: string
  body: string
  at: number
  url: string
}

interface Shown {
  title: string
  body: string
  timestamp?: number
  data?: Record<string, unknown> | null
}

const ICON_VERSION = 'tavro-icon-20260607'

/** These gather in one notification each, under this label and up to so many. */
const NOTIFICATION_GROUPS = new Map<string, [label: string, most: number]>([
  ['sales', ['Sales', 8]],
  ['edited_bills', ['Edited bills', 8]],
  ['exchange_tokens', ['Exchange tokens', 8]],
  ['refunds', ['Refunds', 8]],
  ['supplier_bills', ['Supplier bills', 8]],
  ['new_suppliers', ['New suppliers', 8]],
  ['expenses', ['Expenses', 8]],
  ['cash_register_closed', ['Cash register closed', 6]],
  ['cash_register_opened', ['Cash register opened', 6]],
  ['daily_totals', ['Daily totals', 4]],
  ['employee_clock', ['Employee clock', 8]],
  ['new_employees', ['New employees', 8]],
  ['employee_loans', ['Employee loans', 8]],
  ['employee_dayoffs', ['Employee day-offs', 8]],
  ['salary_paid', ['Salary paid', 8]],
  ['new_customers', ['New customers', 8]],
  ['credit_payments', ['Credit payments', 8]],
  ['held_bills', ['Held bills', 8]],
])

const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
const isAbsolute = (address: string) => /^https?:\/\//i.test(address)

/**
 * Blank input leads to the folder itself. With the base `/app/`, both `orders` and `/orders`
 * become `/app/orders`, while an address that already starts with the folder, or with http, is
 * left as it is.
 */
function resolveUnderScope(value: unknown, base: string): string {
  const address = text(value)
  return isAbsolute(address) || address.startsWith(base) ? address : base + address.replace(/^\//, '')
}

export function resolveNotificationAddress(value: unknown, { origin, base }: Place): string {
  const address = resolveUnderScope(value, base)
  return isAbsolute(address) ? address : origin + address
}

/**
 * The version is part of the address, so that a picture cached under a former one is not used
 * again.
 */
function resolveIconAddress(value: string, place: Place): string {
  const address = resolveNotificationAddress(value, place)
  return `${address}${address.includes('?') ? '&' : '?'}${ICON_VERSION}`
}

/**
 * The first that is not blank wins, and `notification_type` in either place goes before `type`.
 * Without any of them the category is an empty string.
 */
const categoryOf = ({ notification_type, type, data }: PushPayload) =>
  text(notification_type) || text(data?.notification_type) || text(type) || text(data?.type)

/** The notifications that are shown under this tag make way for the new one. */
export function tagOf(payload: PushPayload, now: number): string {
  const category = categoryOf(payload)
  // A group's tag ignores the payload's own. Outside the groups the time keeps untagged messages
  // apart, unless they come in the same millisecond.
  return NOTIFICATION_GROUPS.has(category)
    ? `tavro-group-${category}`
    : payload.tag || `tavro-fallback-${now}`
}

/**
 * Unfolds a notification into the lines it stands for. One without a list counts as a single line
 * made of its own title and body; a line with neither is dropped.
 */
function readNotificationItems({ title, body, timestamp, data }: Shown): Item[] {
  const own = { title, body: body || data?.detail, at: timestamp, url: data?.url }
  const entries = Array.isArray(data?.items) && data.items.length > 0 ? data.items : [own]
  return entries
    .map(entry => ({
      title: text(entry?.title),
      body: text(entry?.body) || text(entry?.title),
      at: typeof entry?.at === 'number' ? entry.at : 0,
      url: text(entry?.url),
    }))
    .filter(item => item.body)
}

/** A group's list lives in the notification itself, and so ends when somebody dismisses it. */
export function composeNotification(
  payload: PushPayload,
  shown: readonly Shown[],
  place: Place,
  now: number,
) {
  const { data } = payload
  const category = categoryOf(payload)
  // Without a group `most` is 1: nothing shown is taken along, and the missing label is never
  // printed.
  const [label, most = 1] = NOTIFICATION_GROUPS.get(category) ?? []
  const item: Item = {
    title: text(payload.title) || 'Tavro',
    body: text(payload.body) || 'New notification',
    at: payload.timestamp || now,
    url: resolveUnderScope(data?.url ?? payload.url, place.base),
  }
  // The new line is first, so the cut falls at the end. For `daily_totals` a message on top of
  // four lines makes five, and the last one goes.
  const items = [item, ...shown.flatMap(readNotificationItems)].slice(0, most)
  const isList = items.length > 1
  // In `data`, `url` and `items` come after what the payload brought and replace it. The next
  // message of the group reads its lines from `items`. `renotify` needs a tag that is not empty,
  // which `tagOf` ensures.
  return {
    title: isList ? `${label} (${items.length})` : item.title,
    body: isList ? items.map(({ body }, index) => `${index + 1}. ${body}`).join('\n') : item.body,
    icon: resolveIconAddress(payload.icon || 'push-icon-192.png', place),
    badge: resolveIconAddress(payload.badge || 'push-badge-96.png', place),
    tag: tagOf(payload, now),
    data: { ...data, url: item.url, ...(category && { notification_type: category }), items },
    requireInteraction: Boolean(payload.requireInteraction),
    vibrate: [180, 80, 120],
    renotify: true,
    silent: false,
    timestamp: item.at,
  }
}
