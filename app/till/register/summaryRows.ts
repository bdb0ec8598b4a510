/*
 * Turns the figures of a register into labelled rows: its cash sales, its other takings and costs,
 * and the reconciliation of the drawer with the count. One flag chooses between two views of the
 * same money. The full view lists sales and cash-outs separately, while the net view has the
 * cash-outs already taken off the sales. A row that does not apply leaves an empty entry in the
 * list, which the reader has to skip.
 */
import { readCents, toRupees } from '../../../common/money'
import { cashCentsOf, PART_PAYMENT } from '../../../common/register/registerCash'
import { takingsLabel } from '../../../common/register/registerReport'
import type { RegisterFigures } from '../../../common/register/registerSummary'
import {
  amountRow,
  differenceRow,
  drawerRows,
  type FigureRowList,
  gainRow,
  ifAny,
  lossRow,
  numberIfAny,
} from '../../backoffice/registers/FigureRows'

const PART = { rank: 'part' } as const
/**
 * Subtracts in whole cents, because 0.3 − 0.1 in plain numbers gives 0.19999999999999998 and would
 * show up as a false difference.
 */
const less = (rupees: number, taken: number) => toRupees(readCents(rupees) - readCents(taken))
const cashSalesOf = (summary: RegisterFigures, isFull: boolean) =>
  isFull ? summary.cashFromSales : summary.cashSalesAfterCashouts

/** The net view shows the sales after what was taken out; the full view shows both. */
export function cashRows(summary: RegisterFigures, isFull: boolean): FigureRowList {
  const total = isFull ? summary.totalSalesAmount : summary.totalSalesAfterCashOut
  return [
    amountRow('1. Total Sales', total, { rank: 'total' }),
    ifAny(lossRow, 'Total Discount', summary.totalDiscount),
    gainRow('2. Cash Sales', cashSalesOf(summary, isFull)),
    isFull && { label: 'Cash outs', value: summary.cashOutEntries.length.toLocaleString() },
    isFull && lossRow('Cash out total', summary.cashOut),
    isFull && lossRow('Card out total', summary.cardOut),
  ]
}

export function otherRows(summary: RegisterFigures, isFull: boolean, openEdited: () => void): FigureRowList {
  const { cardOut, creditSalesCount, totalCreditSales, exchangeCount, refundCount } = summary
  // Cash and credit sales have rows of their own, so they are left out of the list by method. The
  // rest is a new object, so adding to it below leaves the summary untouched.
  const { cash, credit_sale, ...methods } = summary.paymentMethodsBreakdown
  // Without this, a card payout on a day with no card sales would have no row to appear in. With
  // 70 paid out, the net view then shows 0 − 70 = −70; an amount that is already there is kept.
  if (cardOut > 0) methods.card ??= 0
  const hasCredit = creditSalesCount > 0 || totalCreditSales > 0
  const edited = numberIfAny('Edited Bills', summary.editedBillsCount)
  return [
    ifAny(gainRow, 'Customer payments (cash)', summary.customerCashPaymentsTotal),
    ...summary.customerCashPayments.map(({ customer_name, amount }) =>
      amountRow(customer_name, amount, PART),
    ),
    hasCredit && { label: 'Credit Sales (Count)', value: creditSalesCount.toLocaleString() },
    hasCredit && gainRow('Credit Sales (Sum)', totalCreditSales),
    ...Object.entries(methods).map(([code, amount]) =>
      amountRow(takingsLabel(code), code === 'card' && !isFull ? less(amount, cardOut) : amount),
    ),
    ...summary.otherCustomerPayments.map(({ method, amount }) =>
      amountRow(`Customer payments (${method})`, amount),
    ),
    numberIfAny('Exchanges', exchangeCount),
    exchangeCount > 0 && lossRow('Total Exchange Value', summary.exchangeValue),
    numberIfAny('Refunds', refundCount),
    refundCount > 0 && lossRow('Refund Amount', summary.refundAmount),
    numberIfAny('Gift Vouchers Sold', summary.giftVoucherSoldCount),
    ifAny(gainRow, 'Gift Voucher Value', summary.giftVoucherSoldAmount),
    ...summary.giftVouchersSold.map(({ code, amount }) => amountRow(code, amount, PART)),
    { label: 'Transactions', value: summary.totalSalesCount.toLocaleString() },
    edited && { ...edited, opens: { hint: 'Click to view edited bills', open: openEdited } },
    ifAny(lossRow, '4. Total Expenses', summary.totalExpenses),
    ifAny(lossRow, 'Salary', summary.salaryExpenses, PART),
    ifAny(lossRow, 'Supplier payments', summary.supplierPaymentExpenses, PART),
    ifAny(lossRow, 'Other expenses', summary.otherExpenses, PART),
  ]
}

export function reconciliationRows(
  summary: RegisterFigures,
  isFull: boolean,
  counted: number,
): FigureRowList {
  // Part payments are among the cash-ins. They are summed here and taken off the cash-ins on the
  // next line, so that they can have their own row without being counted twice.
  const parts = toRupees(cashCentsOf(summary.cashInEntries.filter(({ reason }) => reason === PART_PAYMENT)))
  const drawer = { ...summary, cashIn: less(summary.cashIn, parts) }
  // In the net view the cash-outs are already off the sales, so they are passed on as 0; otherwise
  // they would be subtracted twice. With sales of 500 and 100 taken out, the full view lists 500
  // and −100, the net view just 400. The rows up to the expected balance must add up to it in both
  // views. The count only enters below: 6,000 counted with an opening of 2,000 leaves 4,000 in
  // hand.
  return [
    amountRow('Opening Balance', summary.openingBalance),
    ...drawerRows(isFull ? drawer : { ...drawer, cashFromSales: cashSalesOf(summary, false), cashOut: 0 }),
    ifAny(gainRow, 'Paid on bills not finished here', parts),
    amountRow('Expected Balance', summary.expectedBalance),
    amountRow('Actual Counted Amount', counted),
    differenceRow(less(counted, summary.expectedBalance)),
    amountRow('Cash in Hand', less(counted, summary.openingBalance)),
  ]
}
