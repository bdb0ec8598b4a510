/*
 * Checks whether a bill that sold gift vouchers still brings in the money they were sold for after
 * it is edited or deleted. One shared function compares the bill before and after, and gives
 * either nothing or a message with the vouchers concerned. A proposed change is checked without
 * writing anything, and the caller just gets the message. Once the bill is stored, the same check
 * runs again and its message goes into the bill and into the history of each voucher.
 */
import { readCents, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { normalizeGiftVoucherSales } from '../../common/sale/vouchers'
import { maskVoucherCodes } from '../../common/vouchers/codePattern'
import { compactVoucherCode } from '../../common/vouchers/codes'
import { formatVoucherMoney } from '../../common/vouchers/voucher'
import type { Fields } from '../records/effects/effects'
import { hasPayer, isPaidOtherwise } from '../records/effects/paidBy'
import { linesOfSale } from '../records/effects/returns'
import type { RecordWriter } from '../records/write'
import { centsForVouchers, readTokens } from './bookVouchers'
import { addMovements, findVouchersByCode } from './store'

/** The vouchers that a bill has sold, once an edit or its deletion leaves less money for them than they were sold for. */
async function findUnpaid(records: RecordWriter, before: ShopRecord, sale: ShopRecord, items?: unknown) {
  const { business_id, id, sale_number, deleted_at } = sale
  const codes = normalizeGiftVoucherSales(sale.gift_voucher_sales).map(({ code }) => compactVoucherCode(code))
  if (codes.length === 0) return undefined
  // A code on the bill is not enough: the voucher must name this very bill as its seller, and a
  // cancelled one no longer asks for money.
  const vouchers = (await findVouchersByCode(records, business_id, codes)).filter(
    ({ sold_sale_id, status }) => sold_sale_id === id && status !== 'cancelled',
  )
  // The price comes from the `sale` movements booked under this bill number, so a later change to
  // the bill cannot alter it. A sum over no rows is null, not 0.
  const [sold] = await records.query<{ amount: unknown }>(
    `select sum(amount) as amount from gift_voucher_movements
      where business_id = $1 and voucher_id = any($2) and type = 'sale' and bill_number = $3`,
    [business_id, vouchers.map(voucher => voucher.id), String(sale_number)],
  )
  // An edit that is not stored yet hands over its own lines. Otherwise the stored lines count.
  const lines = Array.isArray(items) ? items : await linesOfSale(records, business_id, id)
  const bill = { ...sale, items: lines }
  const soldCents = readCents(sold?.amount)
  // A deleted bill pays nothing, whatever its lines say. For the others the order matters:
  // `hasPayer` is awaited last, when vouchers were sold for money and the way of paying differs.
  const isUnpaid =
    deleted_at || (soldCents > 0 && isPaidOtherwise(before, sale) && !(await hasPayer(records, sale)))
  const paidCents = isUnpaid ? 0 : centsForVouchers(bill, await readTokens(records, business_id, [bill]))
  // Equal amounts are enough. With 50000 cents sold and 30000 left the message follows; with 50000
  // left, or nothing sold, the bill is in order.
  if (paidCents >= soldCents) return undefined
  const [paid, price] = [paidCents, soldCents].map(cents => formatVoucherMoney(toRupees(cents)))
  // The message is stored in the bill and in histories, so it carries masked codes.
  const names = maskVoucherCodes(vouchers.map(({ code }) => code).join(', '))
  const message = `Bill ${sale_number} was ${deleted_at ? 'deleted' : 'edited'} and pays ${paid} in place of ${price} for gift voucher ${names}, which stays good. Cancel the voucher if it was given back.`
  return { message, vouchers }
}

/**
 * A change counts as soon as it contains one of these names, even with the same value as before.
 */
const TAKES_MONEY = ['total_amount', 'items', 'status', 'deleted_at']

export async function clashWithVouchers(sale: ShopRecord, changes: Fields, records: RecordWriter) {
  // The list of sold vouchers is taken from the stored bill, so a change that drops or rewrites it
  // is still measured against what was sold.
  const after = { ...sale, ...changes, gift_voucher_sales: sale.gift_voucher_sales }
  // Leaves before the first query when the change touches neither the money nor the way of paying.
  if (!TAKES_MONEY.some(name => name in changes) && !isPaidOtherwise(sale, after)) return undefined
  return (await findUnpaid(records, sale, after, changes.items))?.message
}

/** The bill and the history of its vouchers say so, too: the device that has edited it may keep it to itself. */
export async function noteUnpaidVouchers(
  records: RecordWriter,
  before: ShopRecord,
  sale: ShopRecord,
): Promise<void> {
  const { message, vouchers = [] } = (await findUnpaid(records, before, sale)) ?? {}
  const noted = String(sale.gift_voucher_conflict ?? '')
  // Keeps a repeated call from adding the same message to the bill and the histories again.
  // Another amount makes another message, which is appended to the earlier ones.
  if (!message || noted.includes(message)) return
  const gift_voucher_conflict = [noted, message].filter(Boolean).join(' ')
  await records.updateAll('sales', [{ record: sale, changes: { gift_voucher_conflict } }])
  const created_at = records.time.toISOString()
  const bill_number = String(sale.sale_number)
  // An amount of 0 leaves the balance as it is: the entry is there for its note.
  await addMovements(
    records,
    vouchers.map(voucher => ({
      voucher,
      type: 'adjust',
      amount: 0,
      bill_number,
      note: message,
      created_at,
    })),
  )
}
