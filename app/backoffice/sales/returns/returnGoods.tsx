import { isCreditMethod } from '../../../../common/customers/credit'
import { formatRupeesCompact, toRupees } from '../../../../common/money'
import { soldProductId } from '../../../../common/products/stock'
import { methodName } from '../../../../common/receipt/payments'
import { newLocalId } from '../../../../common/records/ids'
import { splitPaymentAmount } from '../../../../common/sale/classification'
import { isQuickItem } from '../../../../common/sale/lineKinds'
import { GIFT_VOUCHER } from '../../../../common/sale/payments'
import type { SalePayment } from '../../../../common/sale/records'
import {
  isStillToCome,
  payBackMethod,
  type ReturnChoice,
  type ReturnSelection,
  refundAmountCents,
} from '../../../../common/sale/returnValue'
import { readStoredList } from '../../../../common/text/storedJson'
import { findProductRows } from '../../../data/products/productLookups'
import type { ExchangeTokenRequest } from '../../../data/returns/generateExchangeToken'
import { processRefund } from '../../../data/returns/processRefund'
import { openBillAtTill } from '../../../data/sales/pendingBill'
import { fetchComing } from '../../../sync/service/comingBill'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { ShownBill } from '../detail/billTotals'
import type { BillDetail } from '../detail/useBillDetail'
import { unitsOf } from './ReturnLines'

/** What the till does where goods come back. */
export interface ReturnsAtTill {
  /** Says itself why it refuses. */
  checkPosActionAllowed: (action: 'refund' | 'exchange') => Promise<boolean>
  /** Also tells of the token. What it throws is shown, and the choice stays. */
  makeToken: (request: ExchangeTokenRequest) => Promise<unknown>
}

const inLines = (lines: readonly (string | false)[]) => (
  <p className="whitespace-pre-line tabular-nums">{lines.filter(line => line !== false).join('\n')}</p>
)

/** Who gets what back. Only cash leaves the drawer, so every other method is named, and cash in place of another. */
function sharesOf({ bill, worth }: BillDetail, amount: number): string[] {
  const codes = readStoredList<SalePayment>(bill.payments).flatMap(payment => payment.voucher_code ?? [])
  const shares = splitPaymentAmount(payBackMethod(bill, worth), amount)
  const methods = Object.keys({ ...splitPaymentAmount(bill.payment_method, amount), ...shares })
  if (methods.every(method => method === 'cash')) return []
  return Object.entries(shares).map(([method, share]) => {
    const amount = formatRupeesCompact(share)
    if (method === GIFT_VOUCHER)
      return `${['Gift voucher', codes.join(', ')].join(' ').trim()}: ${amount} (not paid out: put it back with "Adjust")`
    const whyNot = isCreditMethod(method)
      ? ' (not paid out: it comes off what is owed)'
      : isStillToCome(bill, method)
        ? ' (not paid out: the customer has not paid it yet)'
        : ''
    return `${methodName(method)}: ${amount}${whyNot}`
  })
}

/** What was sold as a quick item, or whose product was deleted since, comes back to no shelf. */
async function describeStock(choices: readonly ReturnChoice[]): Promise<string> {
  const products = await findProductRows(
    choices.map(({ line }) => (isQuickItem(line) ? null : soldProductId(line))),
  )
  const names = choices.filter((_, index) => !products[index] || products[index].deleted_at)
  if (names.length === 0) return 'This returns money and restores stock.'
  const restored = names.length < choices.length ? ' and restores stock' : ''
  const missing = names.map(({ line }) => line.product_name || line.item_code).join(', ')
  return `This returns money${restored}. No stock comes back of what is not among your products: ${missing}.`
}

/** The till approves it, and knows the drawer that pays. True when the bill has gone there, with what was chosen of it. */
export async function goOnAtTill(
  title: string,
  bill: ShownBill,
  selection: ReturnSelection,
): Promise<boolean> {
  const isAgreed = await confirmDialog({
    title,
    text: 'Goods are taken back at the till. The bill opens there with the items that you have selected.',
    confirm: 'Go on at the till',
  })
  if (isAgreed)
    openBillAtTill({
      bill: { ...bill, items: [...bill.items] },
      saleNumber: String(bill.sale_number),
      selection,
    })
  return isAgreed
}

/** True when the money has gone back. */
export async function refundSelectedLines(
  detail: BillDetail,
  choices: readonly ReturnChoice[],
  { checkPosActionAllowed }: ReturnsAtTill,
): Promise<boolean> {
  if (!(await checkPosActionAllowed('refund'))) return false
  const amountCents = refundAmountCents(detail, choices)
  // On one line, also where the question needs two.
  const amount = formatRupeesCompact(toRupees(amountCents)).replace(' ', '\u00a0')
  const shares = sharesOf(detail, toRupees(amountCents))
  const isAgreed = await confirmDialog({
    title: `Refund ${unitsOf(choices)} unit(s) across ${choices.length} line(s) for ${amount}?`,
    text: inLines([...shares, shares.length > 0 && '', await describeStock(choices)]),
    confirm: 'Refund',
    danger: true,
  })
  if (!isAgreed) return false
  // Another till may have taken them back while somebody approved.
  await fetchComing(detail.bill)
  const isWhole = amountCents === detail.worth.paidCents
  const reason = `${isWhole ? 'Full' : 'Partial'} refund - ${unitsOf(choices)} unit(s)`
  const refund = await processRefund({
    local_id: newLocalId(),
    sale: detail.bill,
    choices,
    reason,
    amountCents,
  })
  const facts = [`Refund #: ${refund.refund_number}`, `Amount: ${amount}`, ...shares]
  void confirmDialog({ title: 'Refund processed.', text: inLines(facts), cancel: null })
  return true
}

/** True when the token is made. */
export async function exchangeSelectedLines(
  { bill }: BillDetail,
  choices: readonly ReturnChoice[],
  { checkPosActionAllowed, makeToken }: ReturnsAtTill,
): Promise<boolean> {
  if (!(await checkPosActionAllowed('exchange'))) return false
  await fetchComing(bill)
  await makeToken({ local_id: newLocalId(), sale: bill, choices })
  return true
}
