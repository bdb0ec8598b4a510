import { readCents } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { formatVoucherMoney } from '../../../common/vouchers/voucher'
import { lookupGiftVoucher } from '../../data/vouchers/vouchers'
import { type Bill, withoutUnearnedDiscount } from '../cart/bill'
import { isVoucherLine } from '../cart/line'
import { changeBill, type Till } from '../screen/tillStore'
import { whyWorthless } from './whyWorthless'

/** It was looked up at its scan, and the customer is paying: the copy on this device answers soon. */
const SECOND_LOOK_MS = 1500

const lookAgain = (code: string) => lookupGiftVoucher(code, SECOND_LOOK_MS).catch(() => null)

export const hasVouchers = ({ lines, partialPayments }: Bill) =>
  lines.some(isVoucherLine) || partialPayments.some(row => row.voucher_code)

/** While a bill is open or held, another one may sell or spend its vouchers. Throws what stands against paying it. */
export async function requireVouchers(till: Till, { lines, partialPayments }: Bill): Promise<void> {
  const sales = lines.map(async ({ gift_voucher_code: code }) => {
    const voucher = code && (await lookAgain(code))
    if (!voucher || voucher.sellable) return
    const reason = voucher.sold_at ? `Gift voucher ${code} was sold on another bill` : whyWorthless(voucher)
    throw new Refusal(`${reason}. Remove it from the cart.`)
  })
  const spends = partialPayments.map(async row => {
    const voucher = row.voucher_code && (await lookAgain(row.voucher_code))
    // Unsold: the bill that sold it at another till is still on its way.
    if (!voucher || voucher.sellable) return
    if (voucher.usable && readCents(voucher.balance) >= readCents(row.amount)) return
    changeBill(till, bill =>
      withoutUnearnedDiscount({
        ...bill,
        partialPayments: bill.partialPayments.filter(other => other !== row),
      }),
    )
    const reason =
      whyWorthless(voucher) ??
      `Gift voucher ${voucher.code} has only ${formatVoucherMoney(voucher.balance)} left`
    throw new Refusal(`${reason}. Its payment was taken off this bill.`)
  })
  await Promise.all([...sales, ...spends])
}
