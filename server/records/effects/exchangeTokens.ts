import { creditCentsOf } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { isReportableSale } from '../../../common/sale/classification'
import { isExchangeReturn } from '../../../common/sale/lineKinds'
import { isBillExchangeReturnLine, lineValueCents } from '../../../common/sale/returnValue'
import { originOfBill, originOfGoods, originOfToken, sourceOf } from '../../../common/sale/tokenOrigin'
import { plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { pauses } from '../../http/pauses'
import { readTokens } from '../../vouchers/bookVouchers'
import { awaitReferences, findByLocalIds } from '../localIds'
import { findRecord, findRecords, type RecordRow, toRecord, toRecords } from '../read'
import type { RecordWriter } from '../write'
import { lastChangerOf } from './closeFigures'
import { hasDebtor } from './debtors'
import type { Effects, Fields } from './effects'
import { findFirst, isOfOtherBranch, type Placed } from './find'
import { liesInDrawer } from './intoDrawers'
import {
  findOverReturns,
  linesOfSale,
  markExchanged,
  productsOf,
  ROUNDED_CENTS,
  readGoods,
  returnedCents,
} from './returns'
import { readUnpaidCents } from './unpaid'

const findToken: NonNullable<Effects['find']> = (records, { token_id, token_number }, place) =>
  findFirst(records, 'exchange_tokens', place, token_id ? { token_id } : { token_number })

/** A bill with all by which a token for its goods is judged. */
async function readSoldBill(records: RecordWriter, businessId: number, saleId: unknown, known?: ShopRecord) {
  const sale =
    known ?? (isServerId(saleId) && (await findRecord(records, 'sales', businessId, Number(saleId))))
  if (!sale) return undefined
  const isSold =
    isReportableSale(sale) &&
    (creditCentsOf(sale) <= 0 || (await hasDebtor(records, sale))) &&
    (await liesInDrawer(records, sale))
  const goods = await readGoods(records, businessId, sale.id)
  const handedIn = await readTokens(records, businessId, [{ ...sale, items: goods.lines }])
  // A refund gives back the tax, too.
  const sold = [sale, Object(sale.original_bill_data)].flatMap(({ items = goods.lines, total_amount }) => [
    worthOf(readStoredList(items)),
    readCents(total_amount),
  ])
  const unpaidCents = await readUnpaidCents(records, sale)
  return { sale, isSold, soldCents: Math.max(...sold) - unpaidCents, unpaidCents, handedIn, ...goods }
}

const worthOf = (lines: readonly Fields[]) =>
  sumOf(lines, ({ line_total }) => Math.max(0, readCents(line_total)))

type SoldBill = NonNullable<Awaited<ReturnType<typeof readSoldBill>>>

/**
 * Tills take a token for goods and cash as soon as it has the id of its bill. It gets that when the goods that came back
 * are on the bill at that price, and no other token or refund has them: an edit may bring them later, and for what somebody
 * has made up it waits for ever.
 */
function fitToBill(token: Placed & Fields, bill: SoldBill | undefined): Fields {
  if (!bill || isOfOtherBranch(token, bill.sale)) return { sale_id: null }
  const waiting = { sale_id: null, local_sale_id: bill.sale.local_id }
  const { returned, soldCents } = bill
  returned.remove(token.id)
  if (!bill.isSold) return waiting
  const own = bill.inShort(token)
  const { askedCents: asked } = own
  // What is worth nothing needs no look at all that came back.
  const worth = asked <= ROUNDED_CENTS ? asked : Math.min(asked, returnedCents(own, bill))
  const isWorthIt = asked <= worth + ROUNDED_CENTS
  // The goods of a bill come back once, also where an edit has given them another name since.
  const isWithinBill = returned.givenCents + asked <= soldCents + ROUNDED_CENTS
  if (!isWorthIt || !isWithinBill) return waiting
  returned.add(own)
  const { amount, exchange_value, paid_amount } = token
  return { ...paidFor(bill, { asked: worth, told: readCents(paid_amount ?? amount ?? exchange_value) }) }
}

/** How goods were paid, and who owes what was on credit, is no device's word either. */
function paidFor(
  { sale, unpaidCents, lines: items, handedIn }: SoldBill,
  { asked, told }: { asked: number; told: number },
) {
  const lines = items.filter(line => !isBillExchangeReturnLine(line) || handedIn.has(String(sourceOf(line))))
  const origins = [...handedIn].flatMap(([id, { token }]) =>
    token.paid_by ? [[id, originOfToken(token)] as const] : [],
  )
  // With tax more was paid than the goods had cost; of what was given away, nothing.
  const goods = sumOf(items, line => Math.max(0, lineValueCents(line)))
  const paid =
    readCents(sale.total_amount) - unpaidCents + sumOf([...handedIn.values()], ({ paidCents }) => paidCents)
  // What costs next to nothing is not counted: it could come back again and again, each time with all the tax.
  const rate = asked > ROUNDED_CENTS ? Math.max(1, paid / (goods || 1)) : 1
  const most = Math.max(0, Math.min(paid, asked * rate))
  const paidCents = told > most + ROUNDED_CENTS ? Math.round(most) : told
  return originOfGoods(sale, originOfBill(sale, lines, new Map(origins)), paidCents)
}

/** Tokens that nobody has used yet follow the goods of their bill, which an edit may have taken off it. */
export async function refitTokens(records: RecordWriter, sale: ShopRecord): Promise<void> {
  const rows = await records.query<RecordRow>(
    `select * from exchange_tokens where business_id = $1 and data->>'sale_id' = $2
        and data->>'status' = 'pending' and deleted_at is null`,
    [sale.business_id, String(sale.id)],
  )
  await fitAndWait(records, await toRecords<'exchange_tokens'>(rows), sale)
}

/** These bills count as paid only now. */
export async function fitWaitingTokens(records: RecordWriter, saleIds: number[]): Promise<void> {
  const [businessId = 0] = records.businessIds
  const sales = await findRecords(records, 'sales', businessId, saleIds)
  const ids = new Map(sales.map(({ local_id, id }) => [local_id, id]))
  const rows = await records.query<RecordRow>(
    `select * from exchange_tokens where business_id = $1 and data->>'local_sale_id' = any($2)
        and data->>'sale_id' is null and data->>'status' <> 'cancelled' and deleted_at is null`,
    [businessId, [...ids.keys()]],
  )
  const tokens = await toRecords<'exchange_tokens'>(rows)
  const named = tokens.map(token => ({ ...token, sale_id: ids.get(String(token.local_sale_id)) }))
  await fitAndWait(records, named)
}

/** Their bills have arrived, or were edited. */
const fitNamed = async (records: RecordWriter, ids: number[]) =>
  fitAndWait(records, await findRecords(records, 'exchange_tokens', records.businessIds[0] ?? 0, ids))

/** Each bill is read once for all of its tokens. */
async function fitAndWait(
  records: RecordWriter,
  tokens: readonly ShopRecord[],
  sale?: ShopRecord,
): Promise<void> {
  for (const saleId of new Set(tokens.map(token => token.sale_id))) {
    const ofBill = tokens.filter(token => token.sale_id === saleId)
    const [{ business_id } = { business_id: 0 }] = ofBill
    const bill = await readSoldBill(records, business_id, saleId, sale)
    const updates = []
    const pause = pauses()
    for (const record of ofBill) {
      const changes: Fields = { sale_id: saleId, ...fitToBill(record, bill) }
      // The customer still has it on paper, and whoever takes it knows of no edit.
      if (sale && !changes.sale_id) changes.taken_off_by = lastChangerOf(sale)
      updates.push({ record, changes })
      await pause()
    }
    const fitted = await records.updateAll('exchange_tokens', updates)
    // They are no longer among those of their bill.
    if (fitted.some(token => !token.sale_id)) records.known.clear()
    if (bill) {
      const ofBranch = fitted.filter(token => !isOfOtherBranch(token, bill.sale))
      await markExchanged(records, ofBranch, bill.lines)
    }
    await awaitReferences(
      records,
      fitted.map(record => ({ kind: 'exchange_tokens', record })),
    )
  }
}

/** The tokens whose value some lines give back, in small letters, as they are written and as people type them. */
export const tokensOn = (lines: unknown): string[] =>
  readStoredList<Fields>(lines).flatMap(({ exchange_token_id: id, ...line }) =>
    id && (isExchangeReturn(line) || readCents(line.line_total) < 0)
      ? [plainText(id), String(id).toLowerCase()]
      : [],
  )

/** A bill that gives back the value of a token has spent it. No device's word does: the customer's paper would be refused. */
export async function spendTokens(
  records: RecordWriter,
  bill: Fields,
  lines: unknown,
  /** Reports count it then. A till may send its bills days later. */
  spentAt: unknown = bill.created_at,
): Promise<void> {
  const ids = tokensOn(lines)
  if (ids.length === 0) return
  const { business_id, branch_id, sale_number: new_bill_number, cash_register_id, register_number } = bill
  const rows = await records.query<RecordRow>(
    `select * from exchange_tokens where business_id = $1 and lower(data->>'token_id') = any($2) and deleted_at is null
        and ($4::bigint is null or coalesce(branch_id, $4) = $4)
        and (data->>'status' = 'pending'
             or (data->>'status' = 'completed' and data->>'new_bill_number' = $3 and data->>'spent_on' is null))`,
    [business_id, ids, String(new_bill_number), branch_id],
  )
  const completed_at = new Date(getApiDateTimeMs(spentAt) || records.time).toISOString()
  // Any bill may bear the number of another one.
  const spent_on = bill.local_id
  const changes = { status: 'completed', new_bill_number, cash_register_id, register_number, completed_at }
  await records.updateAll(
    'exchange_tokens',
    rows.map(row => ({
      record: toRecord<'exchange_tokens'>(row),
      changes: row.data.status === 'completed' ? { spent_on } : { ...changes, spent_on },
    })),
  )
}

/** The bill that brings a token may have come before it. */
async function spendNew(records: RecordWriter, tokens: readonly ShopRecord[]): Promise<void> {
  const rows = await records.query<RecordRow>(
    `select distinct on (data->>'exchange_token_id') * from sale_items
      where business_id = $1 and data->>'exchange_token_id' = any($2) and deleted_at is null
        and (data->>'line_total' like '-%' or data->>'is_exchange_return' = 'true')
      order by data->>'exchange_token_id', id`,
    [tokens[0]?.business_id, tokens.map(({ token_id }) => String(token_id))],
  )
  for (const line of rows.map(row => toRecord<'sale_items'>(row))) {
    const bill = await findRecord(records, 'sales', line.business_id, Number(line.sale_id))
    if (bill) await spendTokens(records, bill, [line])
  }
}

/** Also while it waits for what its bill still lacks. */
async function billIdOf(
  records: Queries,
  { business_id, branch_id, sale_id, local_sale_id }: ShopRecord,
): Promise<unknown> {
  if (sale_id) return sale_id
  const localId = String(local_sale_id)
  const sale = (await findByLocalIds(records, 'sales', business_id, [localId])).get(localId)
  return sale && !isOfOtherBranch(sale, { branch_id }) ? sale.id : undefined
}

/** The first bill that redeems a token keeps it. A second one has been paid already, so it is only reported. */
export const exchangeTokens: Effects = {
  find: findToken,
  findTwin: (records, { token_id }, place) => findToken(records, { token_id }, place),
  async create(records, rows) {
    const tokens = []
    for (const row of rows) {
      const status = ['completed', 'cancelled'].includes(String(row.status)) ? row.status : 'pending'
      const bill =
        status === 'cancelled' ? undefined : await readSoldBill(records, row.business_id, row.sale_id)
      tokens.push({ ...row, status, ...fitToBill(row, bill) })
    }
    const created = await records.createAll(tokens)
    await spendNew(records, created)
    for (const token of created.filter(({ status }) => status !== 'cancelled')) {
      const lines = await linesOfSale(records, token.business_id, await billIdOf(records, token))
      await markExchanged(records, [token], lines)
    }
    return created
  },
  async afterChange(records, before, after) {
    if (before.sale_id !== after.sale_id) records.postpone(fitNamed, [after.id])
  },
  conflictsOf: (records, tokens) => findOverReturns(records, tokens, billIdOf, productsOf),
  clashOf({ status, token_number, token_id, new_bill_number: first }, { new_bill_number: second }) {
    if (status !== 'completed' || !second || second === first) return undefined
    return `Exchange token ${token_number ?? token_id} had already paid for bill ${first} and was used again on bill ${second}. Both bills were kept: please check them.`
  },
  change(_records, token, sent) {
    // It is worth what its goods were, whatever a device says later.
    const { amount, exchange_value, paid_amount, paid_by, debtors, products, ...others } = sent
    // The customer has its code on paper, and the server knows on which bill it was spent.
    const { sale_id, local_sale_id, token_id, token_number, spent_on, status, ...rest } = others
    const { new_bill_number: bill, completed_at, cash_register_id, register_number, ...changes } = rest
    return token.status === 'completed' && bill && bill !== token.new_bill_number ? null : changes
  },
}
