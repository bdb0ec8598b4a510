import { creditCentsOf } from '../../common/customers/credit'
import { readCents, sumOf, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { isRefundReceipt, isReportableSale, splitPaymentAmount } from '../../common/sale/classification'
import { isExchangeReturn } from '../../common/sale/lineKinds'
import { lineValueCents, partOf } from '../../common/sale/returnValue'
import { readStoredList } from '../../common/text/storedJson'
import { previousBusinessYmd } from '../../common/time/time'
import { compactVoucherCode } from '../../common/vouchers/codes'
import { applyVoucherMove, type VoucherMove, voucherMovesOf } from '../../common/vouchers/moves'
import { formatVoucherMoney, type GiftVoucher } from '../../common/vouchers/voucher'
import type { Queries } from '../database/database'
import { pauses } from '../http/pauses'
import { hasDebtor, unowedCents } from '../records/effects/debtors'
import type { Conflict, Fields } from '../records/effects/effects'
import { liesInDrawer } from '../records/effects/intoDrawers'
import { hasItsMethods, isVoucherMethod } from '../records/effects/paidBy'
import {
  type Goods,
  linesOfSale,
  ROUNDED_CENTS,
  readGoods,
  returnedCents,
  sellsVoucher,
} from '../records/effects/returns'
import { type RecordRow, toRecord } from '../records/read'
import type { RecordWriter } from '../records/write'
import { addMovements, findVouchersByCode, type Movement, readZone, storeVouchers } from './store'

type Bill = Pick<ShopRecord, 'business_id' | 'id' | 'local_id' | 'created_at'> & Fields

/** Whoever reads so many looks at the bill. */
const MOST_TOLD = 20

/**
 * Books the vouchers that new bills of one business sell and spend. The customer has left, so nothing is refused: what
 * should not have been possible is written onto the bill, which must not be stored before this.
 */
export async function bookVouchers(records: RecordWriter, bills: Bill[]): Promise<void> {
  const named = bills.flatMap(bill => voucherMovesOf(bill).map(move => ({ bill, move })))
  const unpaid = new Set(named.filter(({ move }) => move.sold).map(({ bill }) => bill))
  for (const bill of unpaid) if (await isPaymentHere(records, bill)) unpaid.delete(bill)
  const moves = named.filter(({ bill, move }) => !move.sold || !unpaid.has(bill))
  const businessId = moves[0]?.bill.business_id
  if (!businessId) return
  const zone = await readZone(records, businessId)
  const codes = moves.map(({ move }) => move.code)
  const found = await findVouchersByCode(records, businessId, codes)
  const vouchers = new Map(found.map(voucher => [compactVoucherCode(voucher.code), voucher]))
  const first = new Map(vouchers)
  const movements: Movement[] = []
  const tokens = await readTokens(records, businessId, bills)
  const unspent = new Map(bills.map(bill => [bill, centsForVouchers(bill, tokens)]))
  const looked = new Set<Bill>()
  const spentAt = await readFirstSpends(records, businessId, found)
  const troubles = new Map<Bill, string[]>()

  for (const { bill, move } of moves) {
    // What a bill spends is booked at once, what it sells perhaps later.
    if (first.get(move.code)?.booked_sales.includes(move.saleLocalId)) continue
    // The bills before it may have sold what it is paid with.
    if (!looked.has(bill))
      unspent.set(bill, (unspent.get(bill) ?? 0) - (await unpaidCents(records, bill, vouchers)))
    looked.add(bill)
    const before = vouchers.get(move.code)
    const bill_number = String(bill.sale_number ?? '') || null
    const paidCents = Math.min(Math.max(0, unspent.get(bill) ?? 0), readCents(before?.initial_value))
    const isReduced = before !== undefined && isReducedBy(bill, before, paidCents)
    const early = before && move.sold && !before.sold_at ? spentAt.get(before.id) : undefined
    const trouble =
      before === undefined
        ? 'is not known'
        : (troubleOf(before, move, paidCents, isReduced, zone) ??
          (early && early.at < Date.parse(move.at)
            ? `had been spent on bill ${early.bill_number} before it was sold`
            : null))
    if (trouble) {
      const sentence = `Gift voucher ${before?.code ?? move.code} on bill ${bill_number} ${trouble}.`
      const told = troubles.get(bill) ?? []
      told.push(sentence)
      troubles.set(bill, told)
    }
    if (!before) continue
    const isFirstSale = move.sold && !before.sold_at
    const isUnpaid = isFirstSale && !isReduced && paidCents < readCents(before.initial_value)
    const worth = isFirstSale ? toRupees(paidCents) : before.initial_value
    const voucher = isUnpaid
      ? withoutSale(before, move, paidCents)
      : {
          ...applyVoucherMove({ ...before, initial_value: worth }, move, zone),
          initial_value: before.initial_value,
          ...(isFirstSale && { sold_sale_id: bill.id }),
        }
    vouchers.set(move.code, voucher)
    if (isFirstSale) unspent.set(bill, (unspent.get(bill) ?? 0) - paidCents)
    const { business_id, id, balance } = voucher
    movements.push({
      // Without the bills that it has paid: there may be thousands, and thousands of movements.
      voucher: { business_id, id, balance },
      type: move.sold ? 'sale' : 'redeem',
      amount: isFirstSale
        ? toRupees(paidCents)
        : toRupees(Math.abs(readCents(voucher.movement_sum) - readCents(before.movement_sum))),
      bill_number,
      sale_id: bill.id,
      note: trouble && `The voucher ${trouble}`,
      created_at: move.at,
    })
  }
  for (const [bill, told] of troubles) bill.gift_voucher_conflict = told.slice(0, MOST_TOLD).join(' ')
  await storeVouchers(records, [...vouchers.values()])
  await addMovements(records, movements)
}

/** Nobody has paid for what a bill sells until the drawer, the debtor and the payment method that it names are here. */
const isPaymentHere = async (records: RecordWriter, bill: Bill) =>
  (await liesInDrawer(records, bill)) &&
  (creditCentsOf(bill) <= 0 || (await hasDebtor(records, bill)) !== undefined) &&
  (await hasItsMethods(records, bill))

/** What these bills have sold, whose payment has arrived only now. */
export async function sellLateVouchers(records: RecordWriter, sales: readonly ShopRecord[]): Promise<void> {
  for (const sale of sales.filter(one => one.gift_voucher_sales && !one.deleted_at)) {
    const items = await linesOfSale(records, sale.business_id, sale.id)
    const bill: Bill = { ...sale, items }
    await bookVouchers(records, [bill])
    const { gift_voucher_conflict } = bill
    if (gift_voucher_conflict !== sale.gift_voucher_conflict)
      await records.update('sales', sale, { gift_voucher_conflict })
  }
}

interface FirstSpend {
  at: number
  bill_number: string | null
}

/** Of vouchers that paid for something before anybody had sold them. */
async function readFirstSpends(
  records: RecordWriter,
  businessId: number,
  vouchers: GiftVoucher[],
): Promise<Map<number, FirstSpend>> {
  const ids = vouchers
    .filter(({ sold_at, movement_sum }) => !sold_at && readCents(movement_sum) < 0)
    .map(({ id }) => id)
  if (ids.length === 0) return new Map()
  const rows = await records.query<{ voucher_id: number; created_at: Date; bill_number: string | null }>(
    `select voucher_id, created_at, bill_number from gift_voucher_movements
      where business_id = $1 and voucher_id = any($2) and type = 'redeem' order by created_at desc`,
    [businessId, ids],
  )
  return new Map(
    rows.map(({ voucher_id, created_at, bill_number }) => [
      voucher_id,
      { at: created_at.getTime(), bill_number },
    ]),
  )
}

/** An exchange token that pays for a bill. */
export interface SpentToken {
  token: ShopRecord
  /** What had been paid for its goods. */
  paidCents: number
}

/** The exchange tokens on these bills by their ids. Each pays for one bill, also where its till does not say that it was used. */
export async function readTokens(
  records: RecordWriter,
  businessId: number,
  bills: Bill[],
): Promise<Map<string, SpentToken>> {
  // What was sold here and has come back names a token, too.
  const handedIn = bills
    .flatMap(bill => readStoredList<Fields>(bill.items))
    .filter(line => isExchangeReturn(line) || readCents(line.line_total) < 0)
  const named = handedIn.map(tokenOf)
  const ids = [...new Set(named.filter(Boolean))]
  if (ids.length === 0) return new Map()
  const rows = await records.query<RecordRow>(
    `select * from exchange_tokens token
      where business_id = $1 and data->>'token_id' = any($2) and deleted_at is null
        and data->>'status' is distinct from 'cancelled'
        and (data->>'status' is distinct from 'completed' or data->>'spent_on' = any($5)
             or (data->>'spent_on' is null and data->>'new_bill_number' = any($3)))
        and not exists (
          select from sale_items line
           where line.business_id = $1 and line.data->>'exchange_token_id' = token.data->>'token_id'
             and line.deleted_at is null and line.data->>'line_total' like '-%'
             and line.data->>'sale_id' <> all($4))
      order by id`,
    [
      ...[businessId, ids, bills.map(({ sale_number }) => String(sale_number))],
      ...[bills.map(({ id }) => String(id)), bills.map(({ local_id }) => String(local_id))],
    ],
  )
  const spent = new Map<string, SpentToken>()
  const goods = new Map<unknown, Goods>()
  const pause = pauses()
  // In their order each adds to what came back before it.
  for (const token of rows.map(row => toRecord<'exchange_tokens'>(row))) {
    const cents = readCents(token.amount ?? token.exchange_value)
    const paid = token.paid_amount === undefined ? cents : readCents(token.paid_amount)
    const sold = goods.get(token.sale_id) ?? (await readGoods(records, businessId, token.sale_id))
    goods.set(token.sale_id, sold)
    sold.returned.goBefore(token.id)
    const back = returnedCents(sold.inShort(token), sold)
    // What was paid for goods is read from their bill. Until that is here, a device may have made it up.
    const isOfBill = token.sale_id && cents <= back + ROUNDED_CENTS
    const paidCents = isOfBill ? paid : partOf(paid, cents, 0, back)
    spent.set(String(token.token_id), { token, paidCents })
    await pause()
  }
  return spent
}

const tokenOf = (line: Fields) => String(line.exchange_token_id ?? '')

/** What a bill leaves for the vouchers on it, once its goods are paid. Goods that came back pay as far as a token says so. */
export function centsForVouchers(bill: Bill, tokens: Map<string, SpentToken>): number {
  if (!isReportableSale({ ...bill, deleted_at: null }) || isRefundReceipt(bill)) return 0
  const goods = sumOf(readStoredList<Fields>(bill.items), line =>
    sellsVoucher(line) ? 0 : Math.max(0, lineValueCents(line)),
  )
  const goodsPaid = Math.max(0, goods - Math.max(0, readCents(bill.discount_amount)))
  const asked = readCents(bill.total_amount) - Math.max(0, readCents(bill.tax_amount))
  return Math.max(0, asked + handedInCents(bill, tokens) - goodsPaid)
}

/** What the tokens on a bill pay of it. They pay once. */
export function handedInCents(bill: Bill, tokens: Map<string, SpentToken>): number {
  const back = new Map<string, number>()
  for (const line of readStoredList<Fields>(bill.items)) {
    const cents = readCents(line.line_total)
    if (cents < 0) back.set(tokenOf(line), (back.get(tokenOf(line)) ?? 0) - cents)
  }
  return sumOf([...back], ([token, cents]) => {
    const worth = Math.min(cents, tokens.get(token)?.paidCents ?? 0)
    tokens.delete(token)
    return worth
  })
}

/**
 * What the bill says was paid by vouchers that it does not name, that do not have it or that nobody has bought, or is owed
 * by nobody.
 */
export async function unpaidCents(
  records: Queries,
  bill: Bill,
  vouchers: ReadonlyMap<string, GiftVoucher>,
): Promise<number> {
  const parts = Object.entries(splitPaymentAmount(bill.payment_method, bill.total_amount))
  const byVoucher = sumOf(parts, ([method, amount]) => (isVoucherMethod(method) ? readCents(amount) : 0))
  const spent = byVoucher > 0 ? await spentCents(records, bill, vouchers) : 0
  return Math.max(0, byVoucher - spent) + (await unowedCents(records, bill))
}

/** What a bill takes from its vouchers. Once that is booked, their movements say it, and no longer the bill. */
async function spentCents(
  records: Queries,
  bill: Bill,
  vouchers: ReadonlyMap<string, GiftVoucher>,
): Promise<number> {
  const wanted = new Map<string, number>()
  for (const move of voucherMovesOf(bill))
    if (!move.sold) wanted.set(move.code, (wanted.get(move.code) ?? 0) + move.spentCents)
  const rows = await records.query<{ voucher_id: number; amount: unknown }>(
    `select voucher_id, sum(amount) as amount from gift_voucher_movements
      where business_id = $1 and voucher_id = any($2) and type = 'redeem' and sale_id = $3 group by voucher_id`,
    [bill.business_id, [...vouchers.values()].map(({ id }) => id), bill.id],
  )
  const zone = await readZone(records, bill.business_id)
  const booked = new Map(rows.map(({ voucher_id, amount }) => [voucher_id, readCents(amount)]))
  return sumOf([...wanted], ([code, cents]) => {
    const voucher = vouchers.get(code)
    if (!voucher || hadExpired(voucher, bill.created_at, zone)) return 0
    const isBooked = voucher.booked_sales.includes(String(bill.local_id))
    const bookedCents = isBooked ? (booked.get(voucher.id) ?? 0) : 0
    const left = leftCents({ ...voucher, sold_amount: voucher.sold_amount ?? 0 }, bookedCents)
    return Math.min(isBooked ? bookedCents : cents, cents, left)
  })
}

/**
 * Older tills take a discount on the bill off its vouchers too, and for a token every till gives the price that its goods
 * had before the discount on theirs. The customer has paid the rest, and holds the card.
 */
const isReducedBy = (bill: Bill, voucher: GiftVoucher, paidCents: number): boolean => {
  const missing = readCents(voucher.initial_value) - paidCents
  const handedIn = sumOf(readStoredList<Fields>(bill.items), line =>
    Math.max(0, 0 - readCents(line.line_total)),
  )
  return paidCents > 0 && missing > 0 && missing <= readCents(bill.discount_amount) + handedIn
}

/** The bill did not pay for it, so it stays unsold. What was paid tells a later bill that no sale is on its way. */
const withoutSale = (voucher: GiftVoucher, { saleLocalId }: VoucherMove, paidCents: number): GiftVoucher => ({
  ...voucher,
  booked_sales: [...new Set([...voucher.booked_sales, saleLocalId])],
  sold_amount: toRupees(paidCents),
})

/** A bill may be held overnight after its voucher was taken, and has the time at which the rest was paid. */
const hadExpired = ({ expiry_date }: GiftVoucher, paidAt: string, zone: string | null) =>
  expiry_date !== null && expiry_date < previousBusinessYmd(paidAt, zone)

function troubleOf(
  voucher: GiftVoucher,
  move: VoucherMove,
  paidCents: number,
  isReduced: boolean,
  zone: string | null,
): string | null {
  const worth = readCents(voucher.initial_value)
  if (voucher.status === 'cancelled') return 'had been cancelled'
  if (move.sold && voucher.sold_at) return 'had already been sold on another bill'
  if (move.sold && paidCents < worth) {
    const [paid, price] = [toRupees(paidCents), voucher.initial_value].map(formatVoucherMoney)
    return isReduced
      ? `is worth ${paid}, since a discount came off its price of ${price}`
      : `stays unsold, since ${paid} was paid for it in place of ${price}`
  }
  if (move.sold) return null
  if (hadExpired(voucher, move.at, zone)) return 'had expired'
  const missing = move.spentCents - leftCents(voucher)
  return missing > 0 ? `was ${formatVoucherMoney(toRupees(missing))} short` : null
}

function leftCents(
  { status, sold_at, sold_amount, movement_sum, initial_value }: GiftVoucher,
  /** What of it the same bill has spent already. */
  spentCents = 0,
): number {
  if (status === 'cancelled') return 0
  const isSaleOnItsWay = !sold_at && sold_amount === null
  const cents = readCents(movement_sum) + spentCents
  return Math.max(0, cents + (isSaleOnItsWay ? readCents(initial_value) : 0))
}

export function findVoucherConflict(sale: ShopRecord): Conflict | undefined {
  const { gift_voucher_conflict: trouble, gift_vouchers, gift_voucher_sales } = sale
  if (!trouble) return undefined
  return {
    stored: { gift_voucher_conflict: trouble },
    wanted: { gift_vouchers, gift_voucher_sales },
    storedAt: sale.updated_at,
    message: `${trouble} The bill was kept: please check it.`,
  }
}
