/*
 * Lays out the end-of-shift report of a register as a list of lines and sends it as a slip. The
 * report's sections come from helpers that each return lines, and xReportSlip puts them in their
 * printed order. Whether cash-outs have a section of their own runs through three of the helpers:
 * summary, cashOuts and reconciliation read the same showCashOutDetails and must agree on it. The
 * sums are taken from the report as they come, apart from the cash-outs subtracted in summary and
 * the totals added up for the cash-outs and the cash count.
 */
import { countTotalOf, otherTakingsOf, type XReportPayload } from '../../../common/register/registerReport'
import { describeCashOut } from './cashOutSlip'
import { amountIfAny, amountRow, countRows, factIfAny, type Line, RULE, registerSlip } from './registerSlip'
import { type SlipOptions, sendSlip } from './slip'

const section = (text: string): Line[] => [RULE, { text, mode: 'small' }]

/**
 * The lists of customers, payment methods and vouchers print a line for each entry, below the
 * total they belong to.
 */
function summary(report: XReportPayload): Line[] {
  const [cashOut, cardOut] = report.showCashOutDetails ? [0, 0] : [report.cashOut, report.cardOut]
  return [
    ...section('SUMMARY'),
    ...amountIfAny('1. Total Sales', report.totalSalesAmount - cashOut - cardOut),
    ...amountIfAny('   Total Discount', report.totalDiscount),
    ...amountIfAny('2. Cash Sales', report.cashFromSales - cashOut),
    ...amountIfAny('   Customer pay(cash)', report.customerCashPaymentsTotal),
    ...report.customerCashPayments.map(({ customer_name, amount }) =>
      amountRow(`   ${customer_name}`, amount),
    ),
    ...factIfAny('   Credit Sales (Cnt)', report.creditSalesCount),
    ...amountIfAny('   Credit Sales (Sum)', report.totalCreditSales),
    ...otherTakingsOf(report).flatMap(({ code, label, amount }) =>
      amountIfAny(label, amount - (code === 'card' ? cardOut : 0)),
    ),
    ...report.otherCustomerPayments.map(({ method, amount }) =>
      amountRow(`   Customer pay(${method})`, amount),
    ),
    ...factIfAny('   Exchanges', report.exchangeCount),
    ...amountIfAny('   Exchange Value', report.exchangeValue),
    ...factIfAny('   Refunds', report.refundCount),
    ...amountIfAny('   Refund Amount', report.refundAmount),
    ...amountIfAny('   Cash Refunds', report.cashRefundAmount),
    ...factIfAny('   Gift Vouchers Sold', report.giftVoucherSoldCount),
    ...amountIfAny('   Gift Voucher Value', report.giftVoucherSoldAmount),
    ...report.giftVouchersSold.map(({ code, amount }) => amountRow(`     ${code}`, amount)),
    ...factIfAny('   Transactions', report.totalSalesCount),
    ...factIfAny('   Edited Bills', report.editedBillsCount),
    ...amountIfAny('4. Total Expenses', report.totalExpenses),
    ...amountIfAny('   Salary', report.salaryExpenses),
    ...amountIfAny('   Supplier pay', report.supplierPaymentExpenses),
    ...amountIfAny('   Other expenses', report.otherExpenses),
  ]
}

/**
 * Lines are numbered from 1 in the order of the report. The closing total is a plain amountRow, so
 * it stands whenever the section does.
 */
function cashOuts({ showCashOutDetails, cashOutLines, cashOut, cardOut }: XReportPayload): Line[] {
  if (!showCashOutDetails || (cashOutLines.length === 0 && cashOut === 0)) return []
  return [
    ...section('CASH OUTS'),
    ...cashOutLines.map((entry, index) => {
      const { reason, source } = describeCashOut(entry)
      return amountRow(`${index + 1}. ${reason} (${source})`, entry.amount)
    }),
    ...amountIfAny('Cash out total', cashOut),
    ...amountIfAny('Card out total', cardOut),
    amountRow('Total cash outs', cashOut + cardOut, 'bold'),
  ]
}

/**
 * The first six amounts are printed whatever they are, so that the count can be followed. A
 * difference of -50 prints as "Short" with 50, one of 0 as "Excess". Cash Out gets its amount only
 * where the cash-outs have their section; otherwise summary has already taken it off the sales.
 */
function reconciliation(report: XReportPayload): Line[] {
  return [
    ...section('CASH RECONCILIATION'),
    amountRow('Opening Balance', report.openingBalance),
    amountRow('Cash From Sales', report.cashFromSales),
    amountRow('Expected Balance', report.expectedBalance),
    amountRow('Actual Counted', report.actualBalance),
    amountRow(report.difference < 0 ? 'Short' : 'Excess', Math.abs(report.difference), 'tall'),
    amountRow('Cash in Hand', report.cashInHandDisplay, 'tall'),
    ...amountIfAny('+ Customer pay(cash)', report.customerCashPaymentsTotal),
    ...amountIfAny('- Expenses', report.totalExpenses),
    ...amountIfAny('- Cash Refunds', report.cashRefundAmount),
    ...amountIfAny('+ Cash In', report.cashIn),
    ...amountIfAny('- Cash Out', report.showCashOutDetails ? report.cashOut : 0),
    ...amountIfAny('Recall adjustment', report.recallAdjustment),
  ]
}

export function xReportSlip(report: XReportPayload) {
  // Counted once, before the lines are built, because the heading depends on whether there are any
  // rows.
  const count = countRows(report.cashBreakdown)
  return registerSlip('X-Report', () => [
    { text: 'X-REPORT', mode: 'large', isCentred: true },
    { text: 'End of Shift Summary', isCentred: true },
    { text: '' },
    ...section('SESSION'),
    ...factIfAny('Register:', report.registerNumber),
    ...factIfAny('Employee:', report.employeeName),
    ...factIfAny('Opened:', report.openedAt),
    ...factIfAny('Closed:', report.closedAt),
    ...summary(report),
    ...cashOuts(report),
    ...reconciliation(report),
    ...(count.length > 0 ? [...section('CASH BREAKDOWN'), ...count] : []),
    ...amountIfAny('Breakdown Total', countTotalOf(report.cashBreakdown)),
    ...(report.notes ? [RULE, { text: 'NOTES:' }, { text: report.notes }] : []),
    { text: '=', isRule: true },
  ])
}

/**
 * A remote printer's device gets the report itself beside the finished commands; on other roads
 * this last function is not called.
 */
export const sendXReport = (report: XReportPayload, options: SlipOptions) =>
  sendSlip(xReportSlip(report), options, commands => ['print_xreport', { reportData: report, commands }])
