/*
 * Lays out the slip for money taken out of a register, as a list of lines that the shared register
 * slip turns into printer text or a page. The first cash out gets a plain slip. A later one lists
 * the earlier ones before it and ends with totals over all of them. Sums are made in cents and
 * turned into rupees only for printing.
 */
import { toRupees } from '../../../common/money'
import type { ReceiptSettings } from '../../../common/receipt/receiptSettings'
import type { CashEntry } from '../../../common/records/fields/registers'
import { cashCentsOf, isCardEntry } from '../../../common/register/registerCash'
import { amountIfAny, amountRow, countRows, factIfAny, type Line, RULE, registerSlip } from './registerSlip'
import { sendSlip } from './slip'

interface CashOutSlipData {
  amount: number
  reason: string
  method: 'cash' | 'card'
  notes: string
  /** As it is printed. */
  createdAt: string
  registerNumber: string
  employeeName: string
  cashBreakdown: Readonly<Record<string, number>> | null
  previousCashOuts: readonly CashEntry[]
}

/**
 * Also called with nothing but a method, to get the same wording for the slip's own source.
 */
export const describeCashOut = (entry: CashEntry) => ({
  reason: entry.reason || 'Cash out',
  source: isCardEntry(entry) ? 'Card' : 'Cash',
})

/**
 * A fact needs both its switch and a text. The name needs only its switch, and falls back to STORE
 * when it is empty.
 */
function letterhead(shop: ReceiptSettings): Line[] {
  const facts: [isShown: boolean, label: string, text: string][] = [
    [shop.show_business_address, '', shop.business_address],
    [shop.show_business_phone, 'Tel: ', shop.business_phone],
    [shop.show_business_email, '', shop.business_email],
    [shop.show_business_tax, 'Tax: ', shop.business_tax_number],
    [shop.show_branch_name, 'Branch: ', shop.branch_name],
  ]
  const name: Line = { text: (shop.business_name || 'STORE').toUpperCase(), mode: 'large', isCentred: true }
  return [
    ...(shop.show_business_name ? [name] : []),
    ...facts
      .filter(([isShown, , text]) => isShown && text)
      .map(([, label, text]): Line => ({ text: label + text, mode: 'bold', isCentred: true })),
  ]
}

/**
 * Each entry takes two lines, such as "1. Petrol" with its amount and an indented "Cash" below.
 * The closing heading parts them from the present one.
 */
function earlier(entries: readonly CashEntry[]): Line[] {
  const rows = entries.flatMap((entry, index) => {
    const { reason, source } = describeCashOut(entry)
    return [amountRow(`${index + 1}. ${reason}`, entry.amount), { text: `   ${source}` }]
  })
  return [RULE, { text: 'PREVIOUS CASH OUTS' }, ...rows, RULE, { text: 'THIS CASH OUT' }]
}

/**
 * Cash is what remains after card, so the two parts add up to the total: 1,000 in all with 300 by
 * card leaves 700 in cash. A part of zero is left out, the total is not.
 */
function totals(entries: readonly CashEntry[]): Line[] {
  const [all, card] = [cashCentsOf(entries), cashCentsOf(entries.filter(isCardEntry))]
  return [
    RULE,
    ...amountIfAny('Cash total', toRupees(all - card), 'bold'),
    ...amountIfAny('Card total', toRupees(card), 'bold'),
    amountRow('TOTAL', toRupees(all), 'total'),
  ]
}

/**
 * The earlier entries must not contain the present one: it is added to them for the totals and
 * would count twice.
 */
export function cashOutSlip(slip: CashOutSlipData) {
  const { amount, method, previousCashOuts } = slip
  const isFirst = previousCashOuts.length === 0
  // No rows here means no NOTE COUNT section, heading included.
  const count = countRows(slip.cashBreakdown)
  return registerSlip('Cash out', settings => [
    ...letterhead(settings),
    RULE,
    { text: 'CASH OUT', mode: 'large', isCentred: true },
    ...factIfAny('Time', slip.createdAt),
    ...factIfAny('Register', slip.registerNumber),
    ...factIfAny('Employee', slip.employeeName),
    ...(isFirst ? [RULE] : earlier(previousCashOuts)),
    ...factIfAny('Reason', slip.reason || '-'),
    ...factIfAny('Pay from', describeCashOut({ method }).source),
    amountRow('Amount', amount, 'tall'),
    ...(count.length > 0 ? [RULE, { text: 'NOTE COUNT' }, ...count] : []),
    ...(slip.notes ? [RULE, { text: `Notes: ${slip.notes}` }] : []),
    ...(isFirst ? [] : totals([...previousCashOuts, { amount, method }])),
    RULE,
  ])
}

export const sendCashOut = (slip: CashOutSlipData) => sendSlip(cashOutSlip(slip), {})
