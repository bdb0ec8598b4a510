import { isCreditMethod } from '../../../common/customers/credit'
import { readCents, sumOf, toRupees } from '../../../common/money'
import type { CashEntry } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { mergeCashEntries, readCashEntries, reasonOfEdit } from '../../../common/register/registerCash'
import { extractRegisterNumber } from '../../../common/register/registers'
import { splitPaymentAmount } from '../../../common/sale/classification'
import type { RecordWriter } from '../write'
import type { Fields } from './effects'
import { findAlike } from './find'
import { expectLateMovements } from './lateCash'
import { marksOf } from './registers'

/** In cents. A bill on which more came back than went out has paid it out. */
const cashOf = ({ payment_method, total_amount }: Fields) =>
  Math.sign(readCents(total_amount)) * readCents(splitPaymentAmount(payment_method, total_amount).cash)

const methodsOf = ({ payment_method, total_amount }: Fields) =>
  Object.keys(splitPaymentAmount(payment_method, total_amount))

/**
 * The cash of a bill as it was sold. Both tills may have put right how it was paid, by a method that was not on it: that moves
 * no money, and the bill says so already. Whoever pays a debt puts nothing right.
 */
function cashWhenSold(sold: Fields, replaced: Fields, standing: Fields): number {
  const paid = Object.entries(splitPaymentAmount(sold.payment_method, sold.total_amount)).filter(
    ([method]) => !isCreditMethod(method),
  )
  const [method, another] = methodsOf(standing)
  const isPutRight =
    method && !another && methodsOf(replaced).join() === method && paid.every(([one]) => one !== method)
  if (!isPutRight || paid.length === 0) return cashOf(sold)
  return method === 'cash'
    ? Math.sign(readCents(sold.total_amount)) * sumOf(paid, ([, sum]) => readCents(sum))
    : 0
}

/** Not by whoever knew of the first edit: an online order may be changed until it is paid. */
export function isEditedTwice(sale: ShopRecord, changes: Fields): boolean {
  const first = Object(sale.original_bill_data).edited_at
  const { edited_at, original_bill_data } = Object(changes.original_bill_data)
  const known = Object(original_bill_data).edited_at
  return Boolean(first && edited_at && first !== edited_at && first !== known)
}

/** What the edit that is replaced has brought into a drawer, or taken out of one. */
export function centsOfReplacedEdit(sale: ShopRecord, standing: Fields): number {
  return cashOf(sale) - cashWhenSold(Object(sale.original_bill_data), sale, standing)
}

/**
 * Of two edits of one bill the last one stands, and each was made from what was sold first. What was taken or given back
 * for the other one is on no bill any more: the drawer that sold it says so, or it would be found short of it.
 */
export async function keepMoneyOfReplacedEdit(
  records: RecordWriter,
  sale: ShopRecord,
  standing: Fields,
  personId: number,
): Promise<void> {
  const cents = centsOfReplacedEdit(sale, standing)
  if (cents === 0) return
  const register_number = extractRegisterNumber(sale)
  const [drawer] = register_number
    ? await findAlike(records, 'cash_registers', sale, { register_number })
    : []
  if (!drawer) return
  const { edited_by, edited_at, edit_made_at: made_at = edited_at } = Object(sale.original_bill_data)
  const list = cents > 0 ? 'cash_ins' : 'cash_outs'
  // Drawers cut what is very long.
  let local_id = `${sale.local_id ?? sale.id}-${edited_at}`.slice(-100)
  // A device can tell of other money by that name first.
  const isOther = (one: CashEntry) => one.local_id === local_id && one.bill_id !== sale.id
  while (readCashEntries(drawer[list]).some(isOther)) local_id += '+'
  const entry = {
    local_id,
    amount: toRupees(Math.abs(cents)),
    method: 'cash',
    reason: `${reasonOfEdit(sale.sale_number)} at two tills`,
    created_by: edited_by,
    bill_id: sale.id,
    // By the server's clock: the till's own word may be no time at all.
    created_at: made_at,
    made_at,
    ...marksOf(records, drawer, cents > 0 ? edited_by : personId),
  }
  const changed = await records.update('cash_registers', drawer, {
    [list]: mergeCashEntries(drawer[list], [entry]),
  })
  await expectLateMovements(records, drawer, changed)
}
