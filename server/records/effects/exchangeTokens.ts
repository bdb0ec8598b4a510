import { creditCentsOf } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { isReportableSale } from '../../../common/sale/classification'
import { isBillExchangeReturnLine, lineValueCents } from '../../../common/sale/returnValue'
import { originOfBill, originOfGoods, originOfToken, sourceOf } from '../../../common/sale/tokenOrigin'
import { plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import { hasDebtor, readTokens } from '../../vouchers/bookVouchers'
import { awaitReferences, findByLocalIds } from '../localIds'
import { findRecord, type RecordRow, toRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Effects, Fields } from './effects'
import { findAlike } from './find'
import { liesInDrawer } from './intoDrawers'
import {
  findOverReturn,
  linesOfSale,
  markExchanged,
  productsOf,
  ROUNDED_CENTS,
  refundsUpTo,
  returnedCents,
  tokensUpTo,
} from './returns'

const findToken: NonNullable<Effects['find']> = async (records, { token_id, token_number }, place) =>
  (await findAlike(records, 'exchange_tokens', place, token_id ? { token_id } : { token_number }))[0]

/**
 * Tills take a token for goods and cash as soon as it has the id of its bill. It gets that when the goods that came back
 * are on the bill at that price, and no other token or refund has them: an edit may bring them later, and for what somebody
 * has made up it waits for ever.
 */
async function fitToBill(
  records: RecordWriter,
  token: Pick<ShopRecord, 'business_id'> & Fields,
): Promise<Fields> {
  const { business_id, sale_id, amount, exchange_value, paid_amount } = token
  const sale = isServerId(sale_id) && (await findRecord(records, 'sales', business_id, Number(sale_id)))
  if (!sale) return { sale_id: null }
  const isSold =
    isReportableSale(sale) &&
    (creditCentsOf(sale) <= 0 || (await hasDebtor(records, sale))) &&
    (await liesInDrawer(records, sale))
  const waiting = { sale_id: null, local_sale_id: sale.local_id }
  if (!isSold) return waiting
  const asked = Math.max(
    ...[amount, exchange_value].map(readCents),
    sumOf(productsOf(token), ({ line_total }) => readCents(line_total)),
  )
  const latest = { ...sale, id: Number.MAX_SAFE_INTEGER }
  const refunded = await refundsUpTo(records, latest, sale.id)
  const others = (await tokensUpTo(records, latest, sale.id)).filter(({ id }) => id !== token.id)
  const back = [...refunded, ...[...others, token].flatMap(productsOf)]
  const items = await linesOfSale(records, business_id, sale.id)
  const isWorthIt = asked <= returnedCents(token, items, back) + ROUNDED_CENTS
  if (!isWorthIt || !isWithinBill(asked, sale, items, { refunded, others })) return waiting
  const told = readCents(paid_amount ?? amount ?? exchange_value)
  return { ...(await paidFor(records, sale, items, { asked, told })) }
}

/** The goods of a bill come back once, also where an edit has given them another name since. */
function isWithinBill(
  asked: number,
  sale: ShopRecord,
  items: ShopRecord[],
  { refunded, others }: Record<'refunded' | 'others', readonly Fields[]>,
): boolean {
  const worthOf = (lines: readonly Fields[]) =>
    sumOf(lines, ({ line_total }) => Math.max(0, readCents(line_total)))
  const tokens = others.filter(({ status }) => status !== 'cancelled')
  const earlier =
    worthOf(refunded) + sumOf(tokens, ({ amount, exchange_value }) => readCents(amount ?? exchange_value))
  // A refund gives back the tax, too.
  const sold = [sale, Object(sale.original_bill_data)].flatMap(({ items: lines = items, total_amount }) => [
    worthOf(readStoredList(lines)),
    readCents(total_amount),
  ])
  return earlier + asked <= Math.max(...sold) + ROUNDED_CENTS * (tokens.length + refunded.length + 1)
}

/** How goods were paid, and who owes what was on credit, is no device's word either. */
async function paidFor(
  records: RecordWriter,
  sale: ShopRecord,
  items: ShopRecord[],
  { asked, told }: { asked: number; told: number },
) {
  const handedIn = await readTokens(records, sale.business_id, [{ ...sale, items }])
  const lines = items.filter(line => !isBillExchangeReturnLine(line) || handedIn.has(String(sourceOf(line))))
  const origins = [...handedIn].flatMap(([id, { token }]) =>
    token.paid_by ? [[id, originOfToken(token)] as const] : [],
  )
  // With tax more was paid than the goods had cost; of what was given away, nothing.
  const goods = sumOf(items, line => Math.max(0, lineValueCents(line)))
  const paid = readCents(sale.total_amount) + sumOf([...handedIn.values()], ({ paidCents }) => paidCents)
  const most = Math.max(0, Math.min(paid, asked * Math.max(1, paid / (goods || 1))))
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
  for (const row of rows) await fitAndWait(records, toRecord<'exchange_tokens'>(row))
}

/** The drawer of these bills has arrived only now. */
export async function fitWaitingTokens(records: RecordWriter, sales: readonly ShopRecord[]): Promise<void> {
  const ids = new Map(sales.map(({ local_id, id }) => [local_id, id]))
  const rows = await records.query<RecordRow>(
    `select * from exchange_tokens where business_id = $1 and data->>'local_sale_id' = any($2)
        and data->>'sale_id' is null and data->>'status' = 'pending' and deleted_at is null`,
    [sales[0]?.business_id, [...ids.keys()]],
  )
  for (const token of rows.map(row => toRecord<'exchange_tokens'>(row)))
    await fitAndWait(
      records,
      await records.update('exchange_tokens', token, { sale_id: ids.get(String(token.local_sale_id)) }),
    )
}

async function fitAndWait(records: RecordWriter, token: ShopRecord): Promise<void> {
  const record = await records.update('exchange_tokens', token, await fitToBill(records, token))
  await markExchanged(records, record, await billIdOf(records, record))
  await awaitReferences(records, [{ kind: 'exchange_tokens', record }])
}

/** A bill that gives back the value of a token has spent it, whatever its device says of the token. */
export async function spendTokens(records: RecordWriter, bill: Fields, lines: unknown): Promise<void> {
  const ids = readStoredList<Fields>(lines).flatMap(({ exchange_token_id: id, line_total }) =>
    id && readCents(line_total) < 0 ? plainText(id) : [],
  )
  if (ids.length === 0) return
  const { business_id, sale_number: new_bill_number, cash_register_id, register_number } = bill
  const rows = await records.query<RecordRow>(
    `select * from exchange_tokens where business_id = $1 and lower(data->>'token_id') = any($2) and deleted_at is null
        and (data->>'status' = 'pending'
             or (data->>'status' = 'completed' and data->>'new_bill_number' = $3 and data->>'spent_on' is null))`,
    [business_id, ids, String(new_bill_number)],
  )
  const completed_at = records.time.toISOString()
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

/** Also while it waits for what its bill still lacks. */
async function billIdOf(
  records: Queries,
  { business_id, sale_id, local_sale_id }: ShopRecord,
): Promise<unknown> {
  if (sale_id) return sale_id
  const localId = String(local_sale_id)
  return (await findByLocalIds(records, 'sales', business_id, [localId])).get(localId)?.id
}

/** The first bill that redeems a token keeps it. A second one has been paid already, so it is only reported. */
export const exchangeTokens: Effects = {
  find: findToken,
  findTwin: (records, { token_id }, place) => findToken(records, { token_id }, place),
  async create(records, rows) {
    const tokens = []
    for (const row of rows) {
      const status = ['completed', 'cancelled'].includes(String(row.status)) ? row.status : 'pending'
      const fitted = status === 'cancelled' ? { sale_id: null } : await fitToBill(records, row)
      tokens.push({ ...row, status, ...fitted })
    }
    const created = await records.createAll(tokens)
    for (const token of created)
      if (token.status !== 'cancelled') await markExchanged(records, token, await billIdOf(records, token))
    return created
  },
  async afterChange(records, before, after) {
    if (before.sale_id !== after.sale_id) await fitAndWait(records, after)
  },
  async conflictOf(records, token) {
    return findOverReturn(records, token, await billIdOf(records, token), productsOf(token), !token.sale_id)
  },
  clashOf({ status, token_number, token_id, new_bill_number: first }, { new_bill_number: second }) {
    if (status !== 'completed' || !second || second === first) return undefined
    return `Exchange token ${token_number ?? token_id} had already paid for bill ${first} and was used again on bill ${second}. Both bills were kept: please check them.`
  },
  change(_records, token, sent) {
    // It is worth what its goods were, whatever a device says later.
    const { amount, exchange_value, paid_amount, paid_by, debtors, products, ...others } = sent
    // The customer has its code on paper, and the server knows on which bill it was spent.
    const { sale_id, local_sale_id, token_id, token_number, spent_on, ...changes } = others
    if (changes.status !== 'completed') delete changes.status
    const { new_bill_number: bill = token.new_bill_number } = changes
    return token.status === 'completed' && bill !== token.new_bill_number ? null : changes
  },
}
