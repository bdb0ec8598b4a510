import { ADVANCE_NAMES } from '../../../common/payroll/salaryReport'
import { isServerId, LONGEST_ID } from '../../../common/records/ids'
import { KINDS, type Kind, kindNamed } from '../../../common/records/kinds'
import {
  hasRichTexts,
  isTooLarge,
  soundWhole,
  withFewNames,
  withoutManyPictures,
} from '../../../common/records/soundRecord'
import { changeEntries, entryKeyOf } from '../../../common/register/registerCash'
import { readPaymentSplit } from '../../../common/sale/classification'
import { stripControlChars } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredJson } from '../../../common/text/storedJson'
import { toEpochMs } from '../../../common/time/time'
import type { Session } from '../../accounts/sessions'
import { Refusal } from '../../http/refusal'
import type { Fields, Place } from '../../records/effects/effects'
import { IN_A_DRAWER } from '../../records/effects/intoDrawers'
import { isClocked } from '../../records/effects/timecards'

/** One change of a device's outbox, read and placed. */
export interface Change {
  /** As it was received; the device finds its outbox entry by these values. */
  sent: SentChange
  kind: Kind
  action: 'create' | 'update' | 'delete'
  place: Place
  serverId: number | null
  localId: string | null
  /** What it says about the record, without what only tells where and when the change was made. */
  fields: Fields
  /** When staff made it, by the server's clock as far as the device has told its own. */
  madeAt: string | null
  /** New entries of the ledger that came about together are stored together or not at all. */
  batch: string | null
}

export type SentChange = Fields

/** These may be missing: then the record belongs to all branches. */
export const ALSO_WITHOUT_BRANCH: readonly Kind[] = ['accounts', 'bank_account_profiles']

/** Throws what is wrong with a change that can never be applied. */
export function readChange(sent: SentChange, session: Session, senderAheadInMs = 0): Change {
  const kind = kindNamed(String(sent.entity ?? ''))
  const action = String(sent.action ?? '').toLowerCase()
  const data = typeof sent.data === 'object' && sent.data !== null ? (sent.data as Fields) : {}
  if (!kind) throw new Refusal(422, `The server does not know the kind "${sent.entity}".`)
  if (action !== 'create' && action !== 'update' && action !== 'delete')
    throw new Refusal(422, `The server does not know the action "${sent.action}".`)

  const localId = [sent.local_id, data.local_id, sent.entity_id].find(
    id => isText(id) && id.length <= LONGEST_ID && !isServerId(id),
  )
  const madeAt = toEpochMs(sent.client_timestamp ?? sent.timestamp)
  // Its clock may have been set back before it was sent.
  const clockAheadInMs = senderAheadInMs + Math.max(0, readNumber(sent.clock_ahead_ms) ?? 0)
  const changedAt = madeAt > 0 ? timeOf(madeAt - clockAheadInMs) : null
  // What the server once had is given back with its true times.
  const timesAheadInMs = data._recover_old_server_id ? 0 : clockAheadInMs
  return {
    sent,
    kind,
    action,
    place: placeOf(kind, data, session),
    serverId: isServerId(sent.entity_id) ? Number(sent.entity_id) : null,
    localId: isText(localId) ? localId.replace(/^temp-(?=.)/, '') : null,
    fields: withTrueTimes(kind, action, ownFields(kind, data), timesAheadInMs, changedAt, session.person.id),
    madeAt: changedAt,
    batch:
      action === 'create' && kind === 'transactions' && isText(sent.ledger_batch_id)
        ? sent.ledger_batch_id
        : null,
  }
}

/** The message itself takes some seconds, so that less says nothing about a clock. */
const RIGHT_WITHIN_MS = 5000

/** A drawer was counted after some of its bills and before others, which tills with clocks of their own have made. */
function withTrueTimes(
  kind: Kind,
  action: Change['action'],
  fields: Fields,
  clockAheadInMs: number,
  changedAt: string | null,
  personId: number,
): Fields {
  const isOff = Math.abs(clockAheadInMs) > RIGHT_WITHIN_MS
  const trueTime = (time: unknown) =>
    timeOf(toEpochMs(time) && toEpochMs(time) - (isOff ? clockAheadInMs : 0))
  const { created_at, made_at, opened_at, closed_at } = fields
  if (kind === 'cash_registers') {
    // A register that is given back to a server keeps what is known of it.
    const known = action === 'create' && timeOf(fields.counted_at)
    return {
      ...fields,
      ...changeEntries(fields, entries =>
        entries.map(({ late_no, closed_no, sent_by, bill_id, held_until, ...entry }) => ({
          ...entry,
          // Older tills give none. What moved between two drawers is found by it.
          local_id: entry.local_id || entryKeyOf(entry).slice(0, LONGEST_ID),
          // Whatever name it has.
          sent_by: personId,
          // Where a clock was set back, the close has written its own time.
          made_at:
            closed_at && entry.made_at === closed_at
              ? trueTime(closed_at)
              : (timeOf(entry.made_at) ?? trueTime(entry.created_at)),
        })),
      ),
      ...(Boolean(opened_at) && { opened_at: timeOf(opened_at) }),
      ...(Boolean(closed_at) && { counted_at: known || trueTime(closed_at) }),
    }
  }
  if (!IN_A_DRAWER.includes(kind)) {
    const tapped = tappedTimes(kind, action, fields).filter(name => fields[name])
    return { ...fields, ...Object.fromEntries(tapped.map(name => [name, trueTime(fields[name])])) }
  }
  const original = Object(readStoredJson(fields.original_bill_data))
  const { edited_at, edit_made_at } = original
  const isNew = action === 'create' && created_at !== undefined
  // The edit and the change that brings it tell one time each. The later one counts.
  const editTimes = [
    timeOf(edit_made_at) ?? trueTime(edited_at),
    isNew ? null : (changedAt ?? timeOf(Date.now())),
  ]
  return {
    ...fields,
    ...(made_at ? { made_at: timeOf(made_at) } : isOff && isNew && { made_at: trueTime(created_at) }),
    ...(edited_at && {
      original_bill_data: { ...original, edit_made_at: editTimes.sort().findLast(Boolean) },
    }),
  }
}

/** What the device's clock showed when staff tapped. All other times were entered by hand, or are known here. */
function tappedTimes(kind: Kind, action: Change['action'], fields: Fields): string[] {
  const isNew = action === 'create'
  if (kind === 'timecards' && isClocked(fields))
    return isNew ? ['created_at', 'clock_in', 'clock_out'] : ['clock_out']
  return kind === 'stock_movements' && isNew ? ['created_at'] : []
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** An outbox may still hold changes of another branch or business, from before the person moved there. */
function placeOf(kind: Kind, data: Fields, session: Session): Place {
  const business_id = isServerId(data.business_id) ? Number(data.business_id) : session.businessId
  if (!business_id) throw new Refusal(403, 'You do not belong to a business yet.')
  if (isServerId(data.branch_id)) return { business_id, branch_id: Number(data.branch_id) }
  const isForAll = data.branch_id === null && ALSO_WITHOUT_BRANCH.includes(kind)
  const isHere = business_id === session.businessId && !isForAll
  return { business_id, branch_id: isHere ? session.branchId : null }
}

/** Without what the device keeps for itself ("_…"), and without passwords, which have a table of their own. */
function ownFields(kind: Kind, sent: Fields): Fields {
  const data = withFewNames(sent)
  if (hasRichTexts(data)) throw new Refusal(413, 'This record holds too many lists. Please shorten it.')
  const fields: Fields = {}
  for (const name in data) if (!NOT_OWN.has(name) && !name.startsWith('_')) fields[name] = data[name]
  // By it the counts of drawers know what a bill was. Nothing else has one.
  const original = kind === 'sales' && readStoredJson(fields.original_bill_data)
  if (kind !== 'sales') delete fields.original_bill_data
  else if (original) fields.original_bill_data = withFewNames(Object(original))
  // Some devices send ids as text, which " 5" would be for some readers, and for others not.
  for (const name of [...Object.keys(KINDS[kind].refersTo ?? {}), 'created_by', 'user_id', 'cashier_id']) {
    const id = typeof fields[name] === 'string' ? readNumber(fields[name]) : fields[name]
    if (isServerId(id)) fields[name] = id
    // Nobody has the id 0, nor an empty one.
    else if (name in fields && !fields[name]) fields[name] = null
  }
  // So does a blank behind a word that others are compared with.
  for (const name in fields) if (IS_WORD.test(name)) fields[name] = stripControlChars(fields[name])
  if (!SOLD.includes(kind) && isTooLarge(fields))
    throw new Refusal(413, 'This record is too large. Please shorten its texts and save it again.')
  // Lines are compared with one another, while all tills wait.
  if (
    SOLD.includes(kind) &&
    Object.values(fields).some(one => hasManyLines(one) || heldIn(one).some(hasManyLines))
  )
    throw new Refusal(413, `A bill can have at most ${MOST_LINES.toLocaleString()} lines.`)
  if (Object.keys(readPaymentSplit(fields.payment_method)).length > MOST_METHODS)
    throw new Refusal(413, `A bill can be paid by at most ${MOST_METHODS} methods.`)
  return soundWhole(kind, withoutManyPictures(withOneSum(fields, SUM_NAMES[kind])))
}

const IS_WORD = /(^|_)(type|status|category|method)$|^(register_number|cash_register_id)$/

/** Older devices have other names for it, and lists, drawers and reports would each read their own. */
const SUM_NAMES: Partial<Record<Kind, string[]>> = {
  sales: ['total_amount', 'total', 'grand_total'],
  salary_payments: ADVANCE_NAMES,
}

function withOneSum(fields: Fields, known: string[] = []): Fields {
  const names = known.filter(name => fields[name] != null)
  const [first] = names
  if (!first) return fields
  const sums = [...names, ...known.slice(0, 1)].map(name => [name, fields[first]])
  return { ...fields, ...Object.fromEntries(sums) }
}

const MOST_LINES = 2000
/** Reports have a line for each. */
const MOST_METHODS = 50

/** The payments on a held bill, say. */
const heldIn = (value: unknown) => (typeof value === 'object' && value !== null ? Object.values(value) : [])

/** Older devices send some lists as text. */
const hasManyLines = (value: unknown) =>
  [typeof value === 'string' ? readStoredJson(value) : value].flat().length > MOST_LINES

/** What selling produces is never refused. */
const SOLD: readonly Kind[] = [
  ...(['sales', 'sale_items', 'refunds', 'refund_items', 'exchange_tokens', 'held_bills'] as const),
  ...(['cash_registers', 'stock_movements', 'customers', 'customer_payments', 'transactions'] as const),
]

const NOT_OWN = new Set([
  ...['id', 'server_id', 'pk', 'table', 'entity', 'business_id', 'branch_id', 'local_id', 'updated_at'],
  ...[
    'sent_by',
    'deleted_by',
    'deleted_no',
    'departures',
    'opening_changes',
    'renames',
    'taken_off_by',
    'names_no_register',
    'spent_on',
    'first_sum',
    'earlier_sums',
    'paid_by_nobody',
    'former_terms',
    'terms_by',
    'booked_as',
  ],
  ...[
    'asked_price',
    'shelf_price',
    'former_price',
    'former_prices',
    'former_until',
    'price_drops',
    'stood_price',
    'priced_at',
    'priced_in',
  ],
  'former_name',
  ...['password', 'password_hash', 'current_password'],
])

/** Clocks of devices go wrong, and nothing has happened in the future. */
export function timeOf(value: unknown, latest = Date.now()): string | null {
  const ms = toEpochMs(value)
  return ms > 0 ? new Date(Math.min(ms, latest)).toISOString() : null
}
