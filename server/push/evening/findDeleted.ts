import { creditCentsOf } from '../../../common/customers/credit'
import { needToPay } from '../../../common/ledger/supplierDebt'
import { formatQuantity, readCents, sumOf, toCents } from '../../../common/money'
import { moveStock } from '../../../common/products/stock'
import { stockOf } from '../../../common/products/summary'
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { linkedAccountId } from '../../../common/register/methodAccounts'
import { plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { isListed } from '../../records/effects/listed'
import { isRecent } from '../../records/effects/priceDrops'
import { isSoldByEdit } from '../../records/effects/removals'
import { listRecords, type RecordRow, toRecord } from '../../records/read'
import {
  ARE_OWNERS,
  goodsCents,
  hasNumberIn,
  isWithin,
  owedCents,
  type Span,
  type Stray,
  type Strays,
  withFormerName,
} from './strays'

/**
 * Nobody takes what they have bought on credit off their pay any more. Of those who have just left, earlier pays have
 * covered the rest.
 */
export async function owedByEmployee(
  queries: Queries,
  { business_id, id, deleted_at }: RecordRow,
): Promise<number> {
  const rows = await queries.query<RecordRow>(
    `select * from sales where business_id = $1 and deleted_at is null and data->>'employee_id' = $2
        and ($3 or created_at > now() - interval '2 months')`,
    [business_id, String(id), deleted_at !== null],
  )
  return sumOf(rows, row => creditCentsOf(toRecord<'sales'>(row)))
}

/**
 * What staff have booked out of each of these products by hand. They may tell it a week late, and whoever counts goods to
 * nothing deletes the product a few days later.
 */
export async function bookedOut(queries: Queries, businessId: number, productIds: number[]) {
  const booked = new Map<number, BookedOut>()
  const rows = await queries.query<RecordRow & { created_no: number }>(
    `select * from stock_movements
      where business_id = $1 and data->>'product_id' = any($2) and data->>'movement_type' = 'out'
        and coalesce(data->>'movement_id', '') not like 'SALE-%' and created_at > now() - interval '2 weeks'
        and not array[coalesce(data->>'sent_by', data->>'created_by', '')] ${ARE_OWNERS}
      order by id`,
    [businessId, productIds.map(String)],
  )
  for (const row of rows) {
    const movement = toRecord<'stock_movements'>(row)
    const id = Number(movement.product_id)
    if (await isSoldByEdit(queries, movement, id, 0)) continue
    const before = booked.get(id) ?? { quantity: 0, no: 0 }
    const quantity = moveStock(before.quantity, readNumber(movement.quantity) ?? 0)
    const isMost = quantity > (readNumber(movement.stock_after) ?? 0)
    booked.set(id, { quantity, no: before.no || (isMost ? row.created_no : 0) })
  }
  return booked
}

export interface BookedOut {
  quantity: number
  /** Since when it is more than was left; 0 where it never was. */
  no: number
}

export const wordsOfGoods = (stock: number, out: number) =>
  [stock > 0 && `${formatQuantity(stock)} in stock`, out > 0 && `${formatQuantity(out)} booked out by hand`]
    .filter(Boolean)
    .join(' and ')

/** What a supplier was paid ahead, whom nobody asks for it any more. */
async function paidAheadCents(queries: Queries, { business_id, id }: RecordRow): Promise<number> {
  const ofSupplier = `where business_id = $1 and deleted_at is null and data->>'supplier_id' = $2`
  const bills = await queries.query<Fields>(
    `select data->'bill_amount' as bill_amount from supplier_bills ${ofSupplier}`,
    [business_id, String(id)],
  )
  const payments = await queries.query<Fields>(
    `select data->'type' as type, data->'amount' as amount, data->'status' as status from transactions ${ofSupplier}`,
    [business_id, String(id)],
  )
  return -toCents(needToPay(bills, payments))
}

/** The others are headings, under which the ledger adds up what was spent, earned or is owed. */
const holdsMoney = ({ account_type }: Fields) =>
  !['liability', 'equity', 'revenue', 'income', 'expense'].includes(plainText(account_type))

/** Without its account a close books none of what was paid so, and nobody misses it there. */
async function readLinkedIds(queries: Queries, businessId: number): Promise<Set<number>> {
  const methods = await listRecords(queries, 'pos_v3_payment_methods', businessId)
  return new Set(methods.map(linkedAccountId))
}

/** In a month. So often it may be a mistake. */
const MOST_DAYS_OFF = 2

/** Debts, goods and money that have left all totals with their customer, supplier, employee, product or account. */
export async function findDeleted(queries: Queries, span: Span): Promise<Strays> {
  const found = await queries.query<RecordRow & { kind: Kind }>(
    `select * from records
      where business_id = $1 and kind in ('customers', 'suppliers', 'employees', 'products', 'accounts') and change_no > $2
        and ${hasNumberIn(`data->'departures'`, '$[*].no', '$2', '$3')}
      order by id`,
    span,
  )
  // Whoever is back owes what he owed. Who comes and goes may be back for the evening only.
  const rows = found.filter(
    row =>
      !isListed(row.kind, toRecord<'customers'>(row)) ||
      readStoredList<{ day: string }>(row.data.departures).filter(one => isRecent(one, new Date())).length >
        MOST_DAYS_OFF,
  )
  const bought = new Map<number, number>()
  for (const row of rows) if (row.kind === 'employees') bought.set(row.id, await owedByEmployee(queries, row))
  const products = rows.flatMap(({ kind, id }) => (kind === 'products' ? id : []))
  const booked = await bookedOut(queries, span[0], products)
  const ahead = new Map<number, number>()
  for (const row of rows) if (row.kind === 'suppliers') ahead.set(row.id, await paidAheadCents(queries, row))
  const linked = rows.some(({ kind }) => kind === 'accounts')
    ? await readLinkedIds(queries, span[0])
    : new Set<number>()
  const taken = rows.flatMap((row): Stray[] => {
    const stored = toRecord<'customers'>(row)
    const departure = readStoredList<Fields>(stored.departures).findLast(({ no }) => isWithin(span, no))
    const named = row.kind === 'products' ? withFormerName(stored, Object(stored.former_name)) : stored
    const record: ShopRecord = { ...named, kind: row.kind, deleted_by: departure?.by }
    const boughtCents = bought.get(row.id)
    if (boughtCents !== undefined)
      return boughtCents > 0 ? [{ ...record, cents: boughtCents, trouble: 'who bought on credit' }] : []
    const aheadCents = ahead.get(row.id)
    if (aheadCents !== undefined)
      return aheadCents > 0 ? [{ ...record, cents: aheadCents, trouble: 'who was paid ahead' }] : []
    const balanceCents =
      row.kind === 'customers' ? owedCents(span, record) : readCents(record.current_balance)
    if (row.kind === 'customers' || row.kind === 'accounts') {
      if (row.kind === 'accounts' && !holdsMoney(record)) return []
      if (balanceCents <= 0 && linked.has(row.id))
        return [{ ...record, cents: 0, trouble: 'which gets the takings' }]
      const trouble = row.kind === 'customers' ? 'who owed money' : 'with money in it'
      return balanceCents > 0 ? [{ ...record, cents: balanceCents, trouble }] : []
    }
    const [stock, out] = [Math.max(0, stockOf(record)), booked.get(row.id)?.quantity ?? 0]
    const cents = goodsCents(stored, stock + out)
    const goods = wordsOfGoods(stock, out)
    return goods ? [{ ...record, cents, trouble: `with ${goods}` }] : []
  })
  return { title: 'Please check', done: 'taken off the lists', taken }
}
