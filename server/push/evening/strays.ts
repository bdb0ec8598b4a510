import { accountEntryOf } from '../../../common/customers/balance'
import { groupBy } from '../../../common/groupBy'
import { readCents, sumOf, toCents } from '../../../common/money'
import { unitCostOf } from '../../../common/products/summary'
import type { ShopRecord } from '../../../common/records/kinds'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { firstText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { fullNameOf } from '../../records/effects/formerPrice'
import { isListed } from '../../records/effects/listed'
import { findFarLowering, isRecent, readDrops } from '../../records/effects/priceDrops'
import { ROUNDED_CENTS } from '../../records/effects/returns'
import { readBranchSwitches } from '../../settings/switches'

// What the searches of the evening share.

/** A bill or payment. */
export type Row = Pick<ShopRecord, 'id' | 'business_id' | 'branch_id'> & Fields
/** With what of it concerns the owner. */
export type Stray = Row & { cents: number; trouble?: string }

export function nameOf({ kind, ...stray }: Stray): string {
  const { sale_number, register_number, customer_name, product_name, description, category } = stray
  if (kind === 'expenses') return `Expense ${firstText(description, category)}`
  if (kind === 'customers' || kind === 'products') return firstText(customer_name, product_name)
  if (kind === 'suppliers') return firstText(stray.supplier_name)
  if (kind === 'accounts') return `Account ${firstText(stray.account_name)}`
  if (kind === 'employees') return firstText(stray.full_name, stray.employee_name, 'An employee')
  if (kind === 'refunds') return firstText(stray.name)
  if (kind === 'sales') return `Bill ${sale_number}`
  return kind === 'cash_registers'
    ? `Drawer ${register_number}`
    : `Payment of ${customer_name || 'a customer'}`
}

/** Of one kind or drawer. */
export interface Strays {
  title: string
  drawer?: string
  /** By the person that is named. */
  done?:
    | 'sent'
    | 'closed'
    | 'told'
    | 'last edited'
    | 'left'
    | 'counted'
    | 'taken off the lists'
    | 'taken off'
    | 'changed after it'
    | 'renamed'
    | 'lowered'
    | 'set'
  /** Who else has had to do with it. */
  also?: { done: 'closed' | 'then'; people: unknown[] }
  taken: Stray[]
  /** In all. */
  mostCents?: number
}

/** Of what the business got between two change numbers. */
export type Span = [businessId: number, afterNo: number, untilNo: number]

export const isWithin = ([, afterNo, untilNo]: Span, no: unknown) =>
  Number(no) > afterNo && Number(no) <= untilNo

/** Whether anybody counts the drawers of its branch. */
export async function isCounting(queries: Queries, { business_id, branch_id }: Row): Promise<boolean> {
  return !(await readBranchSwitches(queries, business_id, Number(branch_id))).skip_cash_registry
}

/** What a customer owed that day: whoever has lowered his opening balance since can raise it again after the evening. */
export const owedCents = ([, , untilNo]: Span, { current_balance, opening_changes }: Fields) =>
  readCents(current_balance) +
  sumOf(readStoredList<Fields>(opening_changes), ({ no, less }) =>
    Number(no) > untilNo ? readCents(less) : 0,
  )

/**
 * What goods are worth at their cost or price, whichever is higher, and at the price that had stood where it was lowered
 * very far since: whoever takes them can change both for the evening.
 */
export function goodsCents(product: ShopRecord, quantity: number): number {
  const price = Math.max(
    readNumber(product.selling_price) ?? 0,
    findFarLowering(product)?.before ?? 0,
    // Switched off and on again, it keeps its low price.
    ...readDrops(product).flatMap(drop => (drop.by && isRecent(drop, new Date()) ? drop.price : [])),
  )
  return toCents(quantity * Math.max(unitCostOf(product), price))
}

/** No day of a till comes near it by rounding. */
const MOST_ROUNDED_CENTS = 100_000

/** Without what tills have rounded. Somebody may take as little of each of thousands of bills. */
export function withoutRounded(taken: readonly Stray[]): Stray[] {
  const missing = taken.filter(({ cents }) => cents > 0)
  const small = groupBy(
    missing.filter(({ cents }) => cents <= ROUNDED_CENTS),
    ({ sent_by, created_by }) => sent_by ?? created_by,
  )
  const told = new Set(
    [...small.values()].filter(own => sumOf(own, ({ cents }) => cents) > MOST_ROUNDED_CENTS).flat(),
  )
  return missing.filter(one => one.cents > ROUNDED_CENTS || told.has(one))
}

export const COLUMNS = [
  'kind, business_id, branch_id, id, local_id, created_at, created_no',
  ...[
    ...['payment_method', 'total_amount', 'amount', 'sale_number', 'customer_name', 'made_at'],
    ...['names_no_register', 'is_recovered', 'created_by', 'sent_by', 'type', 'status'],
  ].map(name => `data->'${name}' as ${name}`),
].join(', ')

/** And what it says of changes of its money. */
export const WITH_CHANGES = `${COLUMNS}, data->'earlier_sums' as earlier_sums,
  data->'original_bill_data' as original_bill_data`

export const withCash = (row: Row): Stray => ({ ...row, cents: cashCentsOf(row) })

export function cashCentsOf(row: Row): number {
  const { kind, payment_method, total_amount, amount } = row
  if (kind === 'transactions') return -(accountEntryOf(kind, row)?.dueCents ?? 0)
  const sum = kind === 'sales' ? total_amount : amount
  return readCents(sum) > 0 ? readCents(splitPaymentAmount(payment_method, sum).cash) : 0
}

export const ARE_OWNERS = `<@ (select array_agg(data->>'user_id') from business_users
  where business_id = $1 and data->>'role' in ('owner', 'admin'))`
/** What owners and admins give back to a server that has lost it, were paid elsewhere, or enter late. */
export const OF_OFFICE = `(data->>'is_recovered' = 'true' or kind in ('customer_payments', 'expenses'))
  and array_remove(array[coalesce(data->>'sent_by', data->>'created_by', ''),
                         data->'original_bill_data'->>'edited_by',
                         data->'earlier_sums'->-1->>'changed_by'], null) ${ARE_OWNERS}`

/** What an edit has made of an older bill counts as well, whatever was changed of it since. */
export const wasEdited = (after: string, until: string) =>
  hasNumberIn(`data->'original_bill_data'->'edits'`, '$[*].no', after, until)

export const wasChanged = (after: string, until: string) =>
  `(${wasEdited(after, until)} or ${hasNumberIn(`data->'earlier_sums'`, '$[*].no', after, until)})`

/** The bill of a line, by its primary key: as text, the database would hold each line against each bill. */
export const BILL_OF_LINE = `sales bill on bill.business_id = line.business_id and bill.deleted_at is null
  and bill.id = case when line.data->>'sale_id' ~ '^[0-9]{1,18}$' then (line.data->>'sale_id')::bigint end`

/** Who has made of a payment what it is. */
export const changerOf = ({ earlier_sums }: Fields) => Object(readStoredList(earlier_sums).at(-1)).changed_by

/** Each change of the money of a bill or payment, by a measure of it. */
export function changesOf(row: Row, centsOf: (row: Row) => number) {
  const { edits } = Object(row.original_bill_data)
  const changes = readStoredList<Fields>(edits ?? row.earlier_sums)
  const sums = [...changes, {}].map(earlier => centsOf({ ...row, ...earlier }))
  return changes.map(({ no }, place) => ({ no, before: sums[place] ?? 0, after: sums[place + 1] ?? 0 }))
}

/** What they have added: what an earlier evening has told is no news, and the next one tells what came since. */
export function addedIn(span: Span, row: Row, centsOf: (row: Row) => number): number {
  const changes = changesOf(row, centsOf).filter(({ no }) => isWithin(span, no))
  const now = Math.min(changes.at(-1)?.after ?? 0, centsOf(row))
  return Math.max(0, now - Math.min(...changes.map(({ before }) => before)))
}

/** Whether a list says that something was done by a change between two numbers. */
export const hasNumberIn = (list: string, path: string, after: string, until: string) =>
  `jsonb_path_exists(${list}, '${path} ? (@ > $after && @ <= $until)',
    jsonb_build_object('after', ${after}::bigint, 'until', ${until}::bigint))`

/** Who was the last to take a product off the lists in that time, if it is still off them. */
export const takenOffBy = (span: Span, product: ShopRecord) =>
  isListed('products', product)
    ? undefined
    : readStoredList<Fields>(product.departures).findLast(({ no }) => isWithin(span, no))?.by

/** Then it is told with the product. */
export const hasJustLeft = (span: Span, product: ShopRecord) => takenOffBy(span, product) !== undefined

/** Nobody looks for a television that is called a cable since. */
export function withFormerName(product: ShopRecord, { name = '' }: { name?: string }): ShopRecord {
  const now = fullNameOf(product)
  return now.startsWith(name) ? product : { ...product, product_name: `${name} (now ${now})` }
}
