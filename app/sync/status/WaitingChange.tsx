/*
 * Renders one unsent change as a row: a title people recognise, an amount, its fate in plain
 * words, and the technical details folded away. The title is put together from the data of the
 * change first and from the stored record second, since an edit may lack the name. The fate
 * follows from the status of the entry and from whom it was refused to.
 */
import { formatRupeesCompact } from '../../../common/money'
import { type Kind, kindNamed } from '../../../common/records/kinds'
import { redact } from '../../../common/text/redact'
import { formatActivityTime } from '../../../common/time/dateDisplay'
import type { OutboxEntry, TableRow } from '../../storage/database/schema'
import { outboxRowLabel, outboxRowMessage } from '../../storage/outbox/outboxPreview'
import { State } from '../../ui/controls/State'
import type { NamedChange } from './changedRecords'

/** Where the name of the kind is not what staff call one record of it. */
const NOUNS: Partial<Record<Kind, string>> = {
  sales: 'bill',
  sale_items: 'line of a bill',
  refund_items: 'line of a refund',
  categories: 'category',
  business_users: 'staff member',
  user_permissions: 'set of rights',
}
/**
 * The order counts: the first of these fields that holds a text gives the name.
 */
const NAMES = [
  'product_name',
  'customer_name',
  'supplier_name',
  'category_name',
  'name',
  'full_name',
  'username',
]
const VERBS = { create: 'New', update: 'Changed', delete: 'Deleted' }

/** What a person knows the change by: "Bill 7K2M9Q", "New product: Soap". */
export function titleOfChange({ entity, action, data }: OutboxEntry, record?: TableRow): string {
  const kind = kindNamed(entity)
  // An edit of a bill may not repeat its number, so the stored record stands in.
  const number = data.sale_number || record?.sale_number
  if (kind === 'sales' && number) return `${action === 'create' ? 'Bill' : `${VERBS[action]} bill`} ${number}`
  // Without a special noun, the prefix and a final "s" are cut and underscores become spaces:
  // `customers` gives "customer", `pos_v3_price_lists` would give "price list".
  const noun = (kind && NOUNS[kind]) ?? (kind ?? entity).replace(/^pos_v3_|s$/g, '').replaceAll('_', ' ')
  // All fields of the change are tried before those of the record, so a name that was just edited
  // wins over the stored one. Empty and non-text values are skipped; if none is left, the title
  // ends after the noun.
  const name = [data, record]
    .flatMap(from => NAMES.map(field => from?.[field]))
    .find(value => value && typeof value === 'string')
  return `${VERBS[action]} ${noun}${name ? `: ${name}` : ''}`
}

/**
 * The order matters: an error is told before any question of who may send the change. Only an
 * entry that is not in error gets to `refused_to`, and there the shop is named if it is known.
 */
function fateOf({ status, is_refused, refused_to }: OutboxEntry, reason: string, shop?: string): string {
  if (status === 'error' && is_refused)
    return `Undone on this device, because the server did not take it: ${reason}`
  if (status === 'error') return `Kept on this device, but the server did not take it: ${reason}`
  if (refused_to && shop) return `Saved on this device. It is sent when somebody of ${shop} signs in here.`
  if (refused_to) return 'Saved on this device. It is sent when whoever made it, or the owner, signs in here.'
  return 'Saved on this device. It is sent to the server by itself.'
}

/** For an owner who fears for his sales: what it is and what happens to it. The ids are for whoever helps him. */
export function WaitingChange({ entry, record, shop }: NamedChange & { shop?: string }) {
  const isFailed = entry.status === 'error'
  // With `??` an amount of 0 counts as an amount and is shown; it does not fall through to the
  // next field.
  const amount = entry.data.total_amount ?? entry.data.amount ?? entry.data.selling_price
  const message = redact(outboxRowMessage(entry))
  return (
    <div className="ui-row grid grid-cols-[minmax(0,1fr)_auto] items-baseline gap-x-3 gap-y-1 wrap-anywhere">
      <b className="font-semibold">
        {titleOfChange(entry, record)}
        {shop && ` · ${shop}`}
      </b>
      <span className="text-right font-semibold tabular-nums">
        {amount != null && formatRupeesCompact(amount)}
      </span>
      <p className="col-span-2 text-sm">{fateOf(entry, entry.error ? redact(entry.error) : message, shop)}</p>
      <details className="text-sm text-muted">
        <summary className="cursor-pointer">{formatActivityTime(entry.created_at)} · Details</summary>
        <p>{outboxRowLabel(entry)}</p>
        <p>{message}</p>
      </details>
      <div className="text-right">
        <State tone={isFailed ? 'bad' : undefined}>{isFailed ? 'Failed' : 'Pending'}</State>
      </div>
    </div>
  )
}
