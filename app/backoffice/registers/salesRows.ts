/*
 * Turns a register report into the ordered rows of figures that are shown for it. Single figures
 * go through `ifAny` or `numberIfAny`, while the itemised lists in the report are mapped straight
 * to `amountRow`, so each of their entries gives a row. The order of the array is the order of the
 * rows, which is why parts directly follow the figure they belong to.
 */
import { otherTakingsOf, type XReportPayload } from '../../../common/register/registerReport'
import { amountRow, type FigureRow, type FigureRowList, ifAny, lossRow, numberIfAny } from './FigureRows'

/**
 * Marks a row as a share of the figure above it, such as one customer's payment below the cash
 * payments.
 */
const PART = { rank: 'part' } as const

/** What a closed register took and paid, each row only where there was any. */
export function salesRows(
  report: XReportPayload,
  lists: Partial<Record<'sales' | 'expenses', FigureRow['opens']>> = {},
): FigureRowList {
  // `lists` may be empty: `opens` is then undefined on the sales and expenses rows.
  return [
    ifAny(amountRow, '1. Total Sales', report.totalSalesAmount, { rank: 'total', opens: lists.sales }),
    ifAny(lossRow, 'Total Discount', report.totalDiscount),
    ifAny(amountRow, '2. Cash Sales', report.cashFromSales, { opens: lists.sales }),
    ifAny(amountRow, 'Customer payments (cash)', report.customerCashPaymentsTotal),
    ...report.customerCashPayments.map(({ customer_name, amount }) => amountRow(customer_name, amount, PART)),
    numberIfAny('Credit Sales (Count)', report.creditSalesCount),
    ifAny(amountRow, 'Credit Sales (Sum)', report.totalCreditSales),
    ...otherTakingsOf(report).map(({ label, amount }) => ifAny(amountRow, label, amount)),
    ...report.otherCustomerPayments.map(({ method, amount }) =>
      amountRow(`Customer payments (${method})`, amount),
    ),
    numberIfAny('Exchanges', report.exchangeCount),
    ifAny(lossRow, 'Total Exchange Value', report.exchangeValue),
    numberIfAny('Refunds', report.refundCount),
    ifAny(lossRow, 'Total Refund Amount', report.refundAmount),
    numberIfAny('Gift Vouchers Sold', report.giftVoucherSoldCount),
    ifAny(amountRow, 'Gift Voucher Value', report.giftVoucherSoldAmount),
    ...report.giftVouchersSold.map(({ code, amount }) => amountRow(code, amount, PART)),
    numberIfAny('Transactions', report.totalSalesCount),
    numberIfAny('Edited Bills', report.editedBillsCount),
    ifAny(lossRow, '4. Total Expenses', report.totalExpenses, { opens: lists.expenses }),
    ifAny(lossRow, 'Salary', report.salaryExpenses, PART),
    ifAny(lossRow, 'Supplier payments', report.supplierPaymentExpenses, PART),
    ifAny(lossRow, 'Other expenses', report.otherExpenses, PART),
  ]
}
