/*
 * Looks up a scanned code and acts on the voucher it finds: an unsold one goes through the
 * validity question into the cart, a sold one goes on to payment. The lookup and the question are
 * both awaited, and the bill may be finished meanwhile, so after each wait the code checks that it
 * still has the same bill. Refusals are shown to the cashier here and still count as a handled
 * scan.
 */
import { buildGiftVoucherSaleLine, voucherProductId } from '../../../common/vouchers/saleLines'
import { type FoundVoucher, formatVoucherMoney } from '../../../common/vouchers/voucher'
import { statusOf } from '../../data/vouchers/request'
import { lookupGiftVoucher } from '../../data/vouchers/vouchers'
import { NOT_SCANNED } from '../../ui/form/fieldScans'
import { putOnTop } from '../cart/bill'
import { isVoucherLine, toCartLine } from '../cart/line'
import { checkProduct } from '../recheck/checking'
import { playAddBeep, showScanFault, showTillToast } from '../screen/feedback'
import { changeBill, followBill, type Till } from '../screen/tillStore'
import { ask, isAskingAboutVoucher } from './ask'
import { payWithGiftVoucher } from './payWithGiftVoucher'
import { whyNoVoucherPays } from './voucherTender'
import { whyWorthless } from './whyWorthless'

const refuse = (reason: string) => showScanFault(reason, 4500)

/**
 * One scan does what the voucher's state calls for: an unsold one is sold, a sold one pays. False for a code that is
 * no voucher, and the reason where that could not be found out.
 */
export async function handleGiftVoucherScan(till: Till, code: string): Promise<boolean | { fault: string }> {
  // Must be taken before the lookup, or a bill finished during it would go unnoticed.
  const isSameBill = followBill(till)
  let voucher: FoundVoucher
  try {
    voucher = await lookupGiftVoucher(code)
  } catch (error) {
    // These replies mean that the code is no voucher; other failures leave that open and are
    // returned as a fault.
    if ([400, 404].includes(statusOf(error))) return false
    return { fault: (error instanceof Error && error.message) || 'Could not check this gift voucher' }
  }
  const fault = whyWorthless(voucher)
  if (fault) refuse(fault)
  else if (!isSameBill()) refuse(`The bill was finished before ${voucher.code} was found. Scan it again.`)
  else if (till.getState().isPaying || isAskingAboutVoucher(till)) refuse(NOT_SCANNED)
  else await (voucher.sellable ? sell(till, voucher) : spend(till, voucher))
  // Also reached after a refusal, because the code did belong to a voucher.
  return true
}

async function sell(till: Till, voucher: FoundVoucher): Promise<void> {
  const { bill } = till.getState()
  if (checkProduct(till, [voucherProductId(voucher.code)])) return
  if (bill.editingSale) return refuse('Gift vouchers cannot be added while editing a saved bill.')
  if (bill.lines.some(line => line.gift_voucher_code === voucher.code))
    return refuse(`Gift voucher ${voucher.code} is already in the cart`)

  const isSameBill = followBill(till)
  const expiry = await ask(till, 'voucherValidity', { voucher })
  if (!expiry || !isSameBill()) return showTillToast('Gift voucher not added', 2500)
  const line = toCartLine(buildGiftVoucherSaleLine(voucher, expiry))
  // Works on the latest bill, not on the one read above, because it may have changed while the
  // question was open.
  changeBill(till, latest => putOnTop(latest, line), { row: line.cart_item_id, added: true })
  playAddBeep()
  // A voucher without a discount yields false as its third fact, which the filter drops.
  const facts = [
    formatVoucherMoney(line.unit_price),
    expiry.unit === 'none' ? 'no expiry' : `valid ${expiry.label}`,
    voucher.discount_percent > 0 && `${voucher.discount_percent}% off on use`,
  ]
  showTillToast(
    `Gift voucher added: ${facts.filter(Boolean).join(' · ')} (scan it again after payment to use it)`,
    4000,
  )
}

async function spend(till: Till, voucher: FoundVoucher): Promise<void> {
  const { lines } = till.getState().bill
  const fault = whyNoVoucherPays(till)
  if (fault) return refuse(fault)
  if (lines.some(isVoucherLine))
    return refuse('Remove or finish selling the gift voucher in the cart before paying with a voucher.')
  // An empty bill has nothing to pay, so the scan serves to show the balance.
  if (lines.length === 0)
    return refuse(
      `Gift voucher ${voucher.code} has ${formatVoucherMoney(voucher.balance)}. Add items to the cart to use it.`,
    )
  await payWithGiftVoucher(till, voucher)
}
