import { formatRupeesCompact, sumOf, toRupees } from '../../../common/money'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { setSavedItemDiscount } from '../../foundation/savedItemSettings'
import { isCode } from '../payment/paymentKeys'
import { showTillFault, showTillToast } from '../screen/feedback'
import { changeBill, followBill, type Till } from '../screen/tillStore'
import {
  approveDiscounts,
  changeLine,
  clearLineDiscount,
  discountable,
  findLine,
  isApproved,
  isApprovedOn,
  itemsCentsOf,
  maxUnapprovedDiscountPercent,
  withApproved,
  withLines,
  withoutDiscount,
} from './bill'
import { checkDiscountAllowed } from './discountLimit'
import { grossCents, isProductLine, isVoucherLine, lineAtDiscount } from './line'
import { type PercentOff, percentOffCents } from './percentOff'

/** A bar code was scanned or typed in place of the money. */
function isBarcode(cents: number): boolean {
  const isRefused = isCode(String(toRupees(cents)))
  if (isRefused) showTillFault('This is a bar code, not a discount. Nothing was taken off.')
  return isRefused
}

const percentOf = (cents: number, baseCents: number) => (baseCents > 0 ? (cents / baseCents) * 100 : 100)

/** Off one line; 0 clears it. False when it was refused. */
export async function updateCartItemDiscount(till: Till, lineKey: string, cents: number): Promise<boolean> {
  const line = findLine(till.getState().bill, lineKey)
  if (!line || isVoucherLine(line) || !(cents >= 0) || isBarcode(cents)) return false
  const percent = percentOf(cents, grossCents(line))
  const isSameBill = followBill(till)
  if (cents > 0 && !isApproved(percent, line.discount_approved_pct)) {
    if (!(await checkDiscountAllowed(till, percent)) || !isSameBill()) return false
  }
  // The line may have changed while somebody approved.
  const latest = findLine(till.getState().bill, lineKey)
  if (!latest) return false
  if (cents === 0) {
    changeBill(till, bill => clearLineDiscount(bill, latest))
  } else {
    const discount_approved_pct = Math.max(latest.discount_approved_pct, percent)
    const discounted = { ...lineAtDiscount(latest, cents), discount_approved_pct }
    changeBill(till, bill => changeLine(bill, lineKey, () => discounted), { row: lineKey, discount: true })
  }
  if (getGeneralSettings().saveDiscountLocally && isProductLine(latest)) {
    setSavedItemDiscount(latest.product_id, lineAtDiscount(latest, cents).discount_per_unit)
  }
  return true
}

/** Off the whole bill; 0 clears it. False when it was refused. */
export async function applyBillDiscountGated(
  till: Till,
  cents: number,
  percentOff: PercentOff | null = null,
): Promise<boolean> {
  if (!(cents > 0)) {
    changeBill(till, withoutDiscount)
    return true
  }
  const percent = percentOf(
    cents,
    percentOff?.baseCents ?? itemsCentsOf(discountable(till.getState().bill.lines)),
  )
  const isSameBill = followBill(till)
  if (!isApprovedOn(till.getState().bill, percent, cents)) {
    // A round sum may come to a little more than was entered.
    const asked = Math.min(percent, percentOff?.percent ?? percent)
    if (!(await checkDiscountAllowed(till, asked)) || !isSameBill()) return false
  }
  changeBill(
    till,
    // The lines as they are now say how much can be taken off.
    bill =>
      withLines({ ...withApproved(bill, percent, cents), discountCents: cents, percentOff }, bill.lines),
    { row: 'bill', discount: true },
  )
  return true
}

/** Asked before every payment. False stops it. Answers at once where there is nothing to ask. */
export function ensureCartDiscountsPreApproved(till: Till): true | Promise<boolean> {
  changeBill(till, bill => withLines(bill, bill.lines))
  const percent = maxUnapprovedDiscountPercent(till.getState().bill)
  return percent === 0 || askForDiscounts(till, percent)
}

async function askForDiscounts(till: Till, percent: number): Promise<boolean> {
  const isSameBill = followBill(till)
  if (!(await checkDiscountAllowed(till, percent)) || !isSameBill()) return false
  changeBill(till, approveDiscounts)
  return true
}

export type EnteredDiscount = { percent: number } | { cents: number }

/** Why this discount cannot be taken off the bill, in one sentence. */
function faultOf(entered: EnteredDiscount, lineCount: number, baseCents: number): string | null {
  if (lineCount === 0) return 'Add items to the cart before applying a bill discount'
  if (!('percent' in entered)) return null
  if (entered.percent > 100) return 'Enter a percent between 0 and 100'
  return baseCents > 0 ? null : 'Cannot apply percent discount on this bill total'
}

/** Takes an entered discount off the bill, or says why not. `isOfGross`: see `PercentOff`. */
export async function discountBill(
  till: Till,
  entered: EnteredDiscount,
  isOfGross = false,
): Promise<boolean> {
  const lines = discountable(till.getState().bill.lines)
  const items = itemsCentsOf(lines)
  const baseCents = isOfGross ? sumOf(lines, grossCents) : items
  const fault = faultOf(entered, lines.length, baseCents)
  if (fault) {
    showTillFault(fault)
    return false
  }
  const isPercent = 'percent' in entered
  const { roundBillDiscount: isRounded } = getGeneralSettings()
  const measure = { isOfGross, isRounded, baseCents }
  const wanted = isPercent ? percentOffCents({ ...entered, ...measure }) : entered.cents
  if (!isPercent && isBarcode(wanted)) return false
  const cents = Math.max(0, Math.min(wanted, items))
  if (!(await applyBillDiscountGated(till, cents, isPercent ? { ...entered, ...measure } : null)))
    return false
  const money = formatRupeesCompact(toRupees(cents))
  showTillToast(
    isPercent
      ? `Applied ${entered.percent}% discount on bill: ${money}`
      : `Applied ${money} discount on bill`,
  )
  return true
}

/** Takes an entered discount off one line and says so. */
export async function discountLine(till: Till, lineKey: string, entered: EnteredDiscount): Promise<boolean> {
  const line = findLine(till.getState().bill, lineKey)
  if (!line) return false
  const isPercent = 'percent' in entered
  const cents = isPercent ? Math.round((grossCents(line) * entered.percent) / 100) : entered.cents
  if (!(await updateCartItemDiscount(till, lineKey, cents))) return false
  const money = formatRupeesCompact(toRupees(Math.min(cents, grossCents(line))))
  showTillToast(
    isPercent
      ? `Applied ${entered.percent}% discount to ${line.product_name || 'item'}: ${money}`
      : `Applied ${money} discount to item`,
  )
  return true
}
