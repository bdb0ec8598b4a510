/*
 * Pays the current bill with a scanned voucher, first putting the voucher's percentage on the bill
 * as a discount where that beats the one already there. The order is discount, payment, then a
 * check of whether the voucher did pay; if it did not, the discount is taken off again.
 */
import { formatRupeesCompact, toRupees } from '../../../common/money'
import { GIFT_VOUCHER } from '../../../common/sale/payments'
import type { FoundVoucher } from '../../../common/vouchers/voucher'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { itemsCentsOf, withoutUnearnedDiscount } from '../cart/bill'
import { applyBillDiscountGated } from '../cart/discounts'
import { percentOffCents } from '../cart/percentOff'
import { payBill } from '../payment/payBill'
import { isHeldForRecheck } from '../recheck/checking'
import { showTillFault, showTillToast } from '../screen/feedback'
import { changeBill, followBill, type Till } from '../screen/tillStore'
import { isUsedOn } from './voucherTender'

const METHOD = { method_code: GIFT_VOUCHER, method_name: 'Gift voucher' }

const money = (cents: number) => formatRupeesCompact(toRupees(cents))

/** A scanned voucher pays. Its discount takes the place of a smaller one on the bill, and only if it does pay. */
export async function payWithGiftVoucher(till: Till, voucher: FoundVoucher): Promise<void> {
  if (isHeldForRecheck(till)) return
  const pay = () => payBill(till, { method: METHOD, voucher, withReceipt: true })
  // Read before the discount changes, because it supplies the amounts to compare and to keep.
  const before = till.getState().bill
  const { code, discount_percent: percent } = voucher
  const { roundBillDiscount: isRounded } = getGeneralSettings()
  const percentOff = { percent, isRounded, isOfGross: false, baseCents: itemsCentsOf(before.lines) }
  // Without a discount to work out, or with the voucher already on this bill, payment follows
  // directly.
  if (percent <= 0 || percentOff.baseCents <= 0 || isUsedOn(before, code)) return pay()

  const cents = percentOffCents(percentOff)
  // An equal discount stays too: 8,000 cents against 8,000 changes nothing.
  if (cents <= before.discountCents) {
    const text = `Bill already has a discount of ${money(before.discountCents)}; voucher discount ${percent}% not added.`
    if (before.discountCents > 0) showTillToast(text, 3500)
    return pay()
  }
  const isSameBill = followBill(till)
  const { discountCents, approvedDiscountPct, approvedDiscountCents } = before
  // The former discount goes along under the voucher's code, so it is not lost when the voucher's
  // own replaces it.
  const replaced = {
    discountCents,
    approvedDiscountPct,
    approvedDiscountCents,
    percentOff: before.percentOff,
  }
  if (!(await applyBillDiscountGated(till, cents, { ...percentOff, voucher: { code, replaced } })))
    return showTillFault('Voucher discount needs approval. The voucher was not used.', 4500)
  showTillToast(`Gift voucher discount ${percent}% applied: -${money(cents)}`, 3500)
  await pay()
  // Payment may have completed the bill. The till has then moved on to another one, which must not
  // be touched.
  if (!isSameBill() || isUsedOn(till.getState().bill, code)) return
  changeBill(till, withoutUnearnedDiscount)
  showTillToast('Gift voucher discount removed', 2500)
}
