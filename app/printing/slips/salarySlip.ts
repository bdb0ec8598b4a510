/*
 * Lays out an employee's pay for one period and sends it to be printed. One list of lines is built
 * from the pay and the shop's settings, and both the printer text and the page are made from it.
 * The figures are printed as they are given: no total is worked out here. When the slip goes to
 * another device, it travels both as finished commands and as data.
 */
import { formatReceiptAmount } from '../../../common/receipt/amounts'
import type { PaperWidth } from '../../../common/receipt/paper'
import type { ReceiptSettings } from '../../../common/receipt/receiptSettings'
import { escapeHtml } from '../../../common/text/escapeHtml'
import { BOLD, COLUMNS, NORMAL } from '../receipts/escpos/columns'
import { CENTRE, FEED_AND_CUT, LEFT } from '../receipts/escpos/commands'
import { slipLine } from './drawnLine'
import { type Slip, sendSlip, slipPage } from './slip'

type Texts = Record<
  | 'companyName'
  | 'companyAddress'
  | 'companyPhone'
  | 'employeeName'
  | 'epfNumber'
  | 'empId'
  | 'designation'
  | 'department'
  | 'periodStart'
  | 'periodEnd',
  string
>
/**
 * Zero and missing differ here: a 0 is printed, a missing figure has no line.
 */
type Attendance = Record<'daysWorked' | 'dayOffDays' | 'workingHours' | 'otHours' | 'totalHours', number>
/**
 * Gross and net must arrive complete, as nothing checks them against the parts printed above them.
 */
type Earnings = Record<
  'regularPay' | 'otPay' | 'productEarnings' | 'allowancesTotal' | 'grossPay' | 'netPay',
  number
>
type Deductions = Record<'epfDeduction' | 'advanceDeduction' | 'totalDeduction', number>
type Others = Record<'epfCompany' | 'etfCompany' | 'loanDueAmount' | 'loanPaidAmount', number>

/** An employee's pay for one period. Amounts are rupees. */
export interface SalarySlipData extends Partial<Texts & Attendance & Earnings & Deductions & Others> {
  /**
   * When there is at least one, these are listed by name and the allowances total is not printed.
   */
  allowances?: readonly { name?: string; amount: number }[]
}

/**
 * A bare string is a line in normal type at the left edge.
 */
type Line = string | { text: string; isBold?: boolean; isCentred?: boolean }

/** A blank always parts the two: the end of a long name must not be read as a part of its amount. */
const row = (label: string, value: unknown) => `${label.slice(0, 15).padEnd(16)}${value}`
/**
 * Drops amounts that are missing, zero or negative. The rest start in column 17, since a label is
 * cut to 15 characters and padded to 16.
 */
const amounts = (rows: [label: string, rupees?: number][]) =>
  rows.flatMap(([label, rupees = 0]) => (rupees > 0 ? row(label, formatReceiptAmount(rupees)) : []))
/**
 * Unlike the single amounts, a sum keeps its line even when it is zero or missing.
 */
const sum = (label: string, rupees?: number): Line => ({
  text: row(label, formatReceiptAmount(rupees)),
  isBold: true,
})
/**
 * Without rows the title and the closing line go too, so no empty section is left on the paper.
 */
const section = (title: string, rows: string[], end: string) => (rows.length > 0 ? [title, ...rows, end] : [])

/**
 * Earnings and deductions keep their headings because a sum always follows. Attendance, company
 * contribution and loans vanish when they have no rows.
 */
function salaryLines(pay: SalarySlipData, paper: PaperWidth): Line[] {
  const rule = '-'.repeat(COLUMNS[paper])
  // Cut to the paper's width with its label: on 32 columns "Name: " leaves 26 for the name. An
  // empty text gives no line.
  const fact = (label: string, text?: string) => (text ? [`${label}${text}`.slice(0, COLUMNS[paper])] : [])
  const centred = (lines: string[], isBold = false) => lines.map(text => ({ text, isBold, isCentred: true }))
  // Days are printed as plain numbers, hours in the format of amounts.
  const present = (label: string, value: number | undefined, format: (value: number) => string = String) =>
    value === undefined ? [] : [row(label, format(value))]
  const allowances = pay.allowances ?? []
  return [
    ...centred(fact('', pay.companyName || 'Store'), true),
    ...centred([...fact('', pay.companyAddress), ...fact('Tel: ', pay.companyPhone), '']),
    ...centred(['SALARY SLIP'], true),
    '',
    ...fact('EPF NO: ', pay.epfNumber),
    ...fact('EMP ID: ', pay.empId),
    ...fact('Name: ', pay.employeeName || 'Unknown'),
    ...fact('Position: ', pay.designation),
    ...fact('Dept: ', pay.department),
    `Period: ${pay.periodStart ?? ''} to ${pay.periodEnd ?? ''}`,
    rule,
    ...section(
      'ATTENDANCE',
      [
        ...present('Days worked', pay.daysWorked),
        ...present('Day offs', pay.dayOffDays),
        ...present('Work hours', pay.workingHours, formatReceiptAmount),
        ...present('OT hours', pay.otHours, formatReceiptAmount),
        ...present('Total hours', pay.totalHours, formatReceiptAmount),
      ],
      rule,
    ),
    'EARNINGS',
    ...amounts([
      ['Regular Pay', pay.regularPay],
      ['OT Pay', pay.otPay],
      ['Product Earn', pay.productEarnings],
    ]),
    ...amounts(allowances.map(({ name, amount }) => [name?.trim() || 'Allowance', amount])),
    ...amounts(allowances.length === 0 ? [['Allowances', pay.allowancesTotal]] : []),
    sum('Gross Pay', pay.grossPay),
    rule,
    'DEDUCTIONS',
    ...amounts([
      ['EPF (8%)', pay.epfDeduction],
      ['Salary Adv', pay.advanceDeduction],
    ]),
    sum('Total Ded', pay.totalDeduction),
    rule,
    { text: `NET PAY       Rs.${formatReceiptAmount(pay.netPay)}`, isBold: true },
    '',
    ...section(
      'COMPANY CONTRIBUTION',
      amounts([
        ['EPF 12%', pay.epfCompany],
        ['ETF 3%', pay.etfCompany],
      ]),
      '',
    ),
    ...section(
      'LOANS (PERIOD)',
      amounts([
        ['Due', pay.loanDueAmount],
        ['Paid', pay.loanPaidAmount],
      ]),
      '',
    ),
    ...centred(['Thank you!', '']),
  ]
}

export function salarySlip(pay: SalarySlipData): Slip {
  // The pay comes last, so a company name it carries wins over the shop's. A key that is present
  // but undefined wins as well, and the name then becomes "Store".
  const linesOn = (paper: PaperWidth, shop?: ReceiptSettings) =>
    salaryLines(
      {
        companyName: shop?.business_name,
        companyAddress: shop?.business_address,
        companyPhone: shop?.business_phone,
        ...pay,
      },
      paper,
    ).map(line => (typeof line === 'string' ? { text: line } : line))
  return {
    // Each line sets its own alignment and weight, because the printer keeps the last ones until
    // told otherwise.
    text: (paper, settings) =>
      linesOn(paper, settings)
        .map(
          ({ text, isBold, isCentred }) =>
            `${isCentred ? CENTRE : LEFT}${isBold ? BOLD : NORMAL}${slipLine(text, paper, { isBold, isCentred })}`,
        )
        .join('') + FEED_AND_CUT,
    // Only the text goes onto the page; bold and centring are left behind.
    page(paper, settings) {
      const lines = linesOn(paper, settings).map(({ text }) => escapeHtml(text))
      return slipPage('Salary slip', paper, `<pre>${lines.join('\n')}</pre>`)
    },
  }
}

/**
 * Another device prints the commands as they are, and builds the slip from the data only when it
 * gets none.
 */
export const sendSalarySlip = (pay: SalarySlipData) =>
  sendSlip(salarySlip(pay), { isPressed: true }, commands => [
    'print_salary_slip',
    { slipData: pay, commands },
  ])
