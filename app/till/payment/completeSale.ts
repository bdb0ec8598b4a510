import { creditCentsOf } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { settle } from '../../../common/sale/newSale'
import { tenderedCents } from '../../../common/sale/payments'
import type { SalePayment } from '../../../common/sale/records'
import { isStillToCome } from '../../../common/sale/returnValue'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { getSaleReceiptMethod } from '../../data/posPageSettings'
import type { CommittedSale } from '../../data/sales/pending/commitPendingSale'
import { schedulePendingSaleFlush } from '../../data/sales/pending/flush'
import type { PendingSale } from '../../data/sales/pending/records'
import type { SaleWithItems } from '../../data/sales/saleLines'
import { findLocalVoucher } from '../../data/vouchers/voucherCopy'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { holdUpdatesDuring, markSaleInProgress } from '../../foundation/saleInProgress'
import { NO_PRINTER, type PrintResult } from '../../printing/dispatch/printResult'
import { acquireUiBusyToken } from '../../storage/database/busy'
import { runPosSessionGate } from '../access/runGate'
import { type Bill, computeBillTotals } from '../cart/bill'
import { bringBack, holdDraft } from '../cart/draft'
import { resetBill } from '../cart/operations'
import { spentVouchersOf } from '../cart/settled'
import { catalogue } from '../catalogue/catalogue'
import { describeSaleError } from '../register/describeRegisterError'
import { showTillFault, showTillNews } from '../screen/feedback'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { takeSaleNumber } from './saleNumbers'
import type { SaleOffer } from './saleOffer'
import { toSalePayload } from './salePayload'
import type { SalePorts } from './salePorts'

const MOST_RECENT_BILLS = 20

const LONGEST_WAIT_MS = 1000

let storing: Promise<unknown> = Promise.resolve()

/** A till that opens while a payment is being stored must not bring its bill back: it waits a moment. */
export const paymentsAreStored = () =>
  Promise.race([storing, new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_MS))])

/**
 * Takes a bill that is paid in full off the screen, first of all showing the change, and stores the payment. Resolves
 * as soon as the sale cannot be lost any more: the next customer can be served while it is booked and printed. If it
 * can't be stored, the bill is back as it was before this payment, and the answer is false. `sold` is the bill as it is
 * booked, where that is not quite the one on the screen.
 */
export async function completeSale(
  till: Till,
  payments: readonly SalePayment[],
  withReceipt: boolean,
  ports: SalePorts,
  sold = till.getState().bill,
): Promise<boolean> {
  const { bill } = till.getState()
  const releaseDraft = holdDraft(till)
  const endMark = markSaleInProgress()
  openLayer(till, 'saleComplete', toOffer(sold, payments))
  resetBill(till)
  const work = storePayment(till, sold, payments, ports).finally(acquireUiBusyToken())
  storing = work.catch(() => {})
  try {
    const pending = await work
    if (!pending) giveBack(till, bill, 'Please open or select a register before billing!')
    if (pending)
      void holdUpdatesDuring(bookSale(till, pending, withReceipt, ports)).finally(acquireUiBusyToken())
    return pending !== null
  } catch (error) {
    logCaughtError('Failed to create sale', error, { level: 'error' })
    changeOffer(till, bill.billId, {
      saveError: describeSaleError(error, 'The bill could not be saved. Close this window to try again.'),
    })
    giveBack(till, bill, describeSaleError(error))
    return false
  } finally {
    releaseDraft()
    endMark()
  }
}

/** Null when nothing could be sold here and the cashier knows why. */
async function storePayment(
  till: Till,
  bill: Bill,
  payments: readonly SalePayment[],
  ports: SalePorts,
): Promise<PendingSale | null> {
  const { scope } = till
  const register = await ports.readRegister()
  if (!(await ports.isStillHere(scope))) throw new Refusal('The business or branch changed.')
  if (!register) {
    closeLayer(till, 'saleComplete')
    void runPosSessionGate(till, 'noSession')
    return null
  }
  const { editingSale } = bill
  const saleNumber = editingSale ? String(editingSale.sale_number) : takeSaleNumber(till)
  const paidAt = ports.now()
  const paid = { bill, payments, scope, register, saleNumber, paidAt }
  const saleData = toSalePayload(paid, line => catalogue.byId(line.product_id))
  const pending: PendingSale = {
    commit_id: bill.billId,
    kind: editingSale ? 'update' : 'create',
    sale_id: editingSale && (editingSale.server_id ?? editingSale.id ?? editingSale.local_id),
    saleData,
    savedAt: paidAt,
  }
  await ports.remember(pending)
  return pending
}

/** Never over the next bill, if somebody was quick enough to begin one. */
function giveBack(till: Till, bill: Bill, reason: string): void {
  const isFree = till.getState().bill.lines.length === 0
  // Whatever waited behind it has moved up already.
  bringBack(till, { ...bill, waitingBill: null })
  showTillFault(isFree ? reason : `${reason} The bill comes back after this one.`, 5000)
}

async function bookSale(
  till: Till,
  pending: PendingSale,
  withReceipt: boolean,
  ports: SalePorts,
): Promise<void> {
  let committed: CommittedSale | null
  try {
    committed = await ports.commit(pending)
  } catch (error) {
    logCaughtError('Failed to create sale', error, { level: 'error' })
    // Somebody else works here now, and is told nothing of it. The sale is finished from its record.
    if (!(await ports.isStillHere(till.scope))) return
    const isRefused = error instanceof Refusal
    if (!isRefused) schedulePendingSaleFlush()
    const saveError = isRefused
      ? `The payment is kept, but the bill could not be saved: ${error.message}`
      : 'The bill is queued to finish saving on this device.'
    changeOffer(till, pending.commit_id, { saveError })
    showTillFault(isRefused ? saveError : 'Sale is stored on this device and will finish saving.', 4000)
    return
  }
  if (!committed) return
  if (committed._server_sync_held) schedulePendingSaleFlush()
  if (!(await ports.isStillHere(till.scope))) return

  const sale = toCompletedSale(committed)
  const way = withReceipt ? getSaleReceiptMethod(till.scope) : 'manual'
  const printing = way === 'print' ? ports.print(sale, { isFirst: true }) : undefined
  void printing?.then(result => tellOfPrint(till, pending.commit_id, sale, result))
  const toSend = way === 'message' || way === 'whatsapp' ? { way } : undefined
  changeOffer(till, pending.commit_id, { sale, printing, toSend })
  showAmongBills(till, sale)
  // A voucher that paid before an edit may have been spent since, and nobody has asked for it again.
  if (pending.kind === 'create') void tellVouchersLeft(till, pending)
  else showTillNews(`Sale ${sale.sale_number} updated successfully!`)
}

async function tellVouchersLeft(till: Till, { commit_id, saleData }: PendingSale): Promise<void> {
  const codes = (saleData.payments ?? []).flatMap(({ voucher_code }) => voucher_code ?? [])
  if (codes.length === 0) return
  const vouchers = await Promise.all(codes.map(findLocalVoucher))
  changeOffer(till, commit_id, {
    vouchersLeft: vouchers.flatMap(voucher =>
      voucher ? { code: voucher.code, cents: Math.max(0, readCents(voucher.balance)) } : [],
    ),
  })
}

function toCompletedSale({ items = [], ...sale }: CommittedSale): SaleWithItems {
  const id = sale.server_id ?? sale.id ?? sale.local_id
  return { ...sale, id, items: items.map(line => ({ ...line, sale_id: id })) }
}

function showAmongBills(till: Till, sale: SaleWithItems): void {
  const number = normalizeSaleNumberKey(sale.sale_number)
  till.setState(({ feeds }) => {
    const others = feeds.recentBills.filter(bill => normalizeSaleNumberKey(bill.sale_number) !== number)
    return {
      feeds: { ...feeds, lastBill: sale, recentBills: [sale, ...others].slice(0, MOST_RECENT_BILLS) },
    }
  })
}

function toOffer(bill: Bill, payments: readonly SalePayment[]): SaleOffer {
  const { totalCents, lineDiscountsCents } = computeBillTotals(bill)
  const spent = bill.editingSale ? spentVouchersOf(bill.editingSale) : []
  // What was handed over in part before the last key is not collected once more.
  const isTaken = ({ method, amount }: SalePayment, place: number) => {
    const former = bill.editingSale ? bill.partialPayments[place] : undefined
    return former !== undefined && former.method === method && former.amount === amount
  }
  const isEarlier = (payment: SalePayment, place: number) =>
    payment.is_earlier ||
    isTaken(payment, place) ||
    spent.some(voucher => voucher.voucher_code === payment.voucher_code)
  const isToCome = ({ method }: SalePayment) => isStillToCome(bill.editingSale, method)
  return {
    billId: bill.billId,
    itemCount: sumOf(bill.lines, line => line.quantity),
    discountCents: lineDiscountsCents + bill.discountCents,
    totalCents,
    paidCents: tenderedCents(payments.filter((payment, place) => !isEarlier(payment, place))),
    earlierCents: sumOf(payments.filter(isEarlier), payment =>
      isToCome(payment) ? 0 : readCents(payment.amount),
    ),
    isToCome: payments.some(isToCome),
    changeCents: readCents(settle({ payments }, totalCents).change_amount),
    creditCents: creditCentsOf({ payments }),
  }
}

/** In the dialog of the bill. The next scan closes that, and a printer without paper is slow to say so. */
export function tellOfPrint(
  till: Till,
  billId: string,
  { sale_number }: Pick<SaleWithItems, 'sale_number'>,
  { success, message }: PrintResult,
): void {
  // A till without a printer is no fault: "Print" opens the browser's dialog.
  if (message === NO_PRINTER) return
  const isShown = till
    .getState()
    .layers.some(({ name, data }) => name === 'saleComplete' && data.billId === billId)
  if (isShown) changeOffer(till, billId, { note: success ? 'Receipt sent to the printer.' : message })
  else if (!success) showTillFault(`Bill #${sale_number} was not printed. ${message}`, 8000)
}

/** Only while this very bill is on the screen: its dialog may be closed, or show the next one. */
export function changeOffer(till: Till, billId: string, news: Partial<SaleOffer>): void {
  till.setState(({ layers }) => ({
    layers: layers.map(layer =>
      layer.name === 'saleComplete' && layer.data.billId === billId
        ? { ...layer, data: { ...layer.data, ...news } }
        : layer,
    ),
  }))
}
