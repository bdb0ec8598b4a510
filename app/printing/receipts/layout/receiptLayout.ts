/*
 * Decides what a roll receipt says and in which order, as elements that know nothing of dots or
 * columns. Each part of the receipt has a function that returns its rows, and rows that are
 * switched off or have no value are spread in as empty lists. `receiptLayout` strings the parts
 * together and cleans all text at the end, so the parts may use names and notes as they come. Sums
 * arrive with the receipt or from the shared receipt functions; here they are chosen and
 * formatted.
 */
import { toRupees } from '../../../../common/money'
import { formatCurrency, formatDeduction, formatReceiptAmount } from '../../../../common/receipt/amounts'
import { accountFigures, itemDiscount, paymentFigures } from '../../../../common/receipt/figures'
import type { ReceiptItem, ReceiptPayload } from '../../../../common/receipt/receiptPayload'
import type { ReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { grossCents } from '../../../../common/receipt/totals'
import { stripControlChars } from '../../../../common/text/cleanText'
import { getBillPublicShortUrl } from '../billQr'
import { CREDIT_LINE } from '../creditLine'
import type { ReceiptElement } from './elements'

/**
 * These three objects are shared by all receipts. That works because `withoutControls` makes new
 * elements and leaves these as they are.
 */
const rule: ReceiptElement = { kind: 'rule' }
const solidRule: ReceiptElement = { kind: 'rule', isSolid: true }
const gap: ReceiptElement = { kind: 'gap' }

/** The receipt of a sale on a roll of paper. */
export function receiptLayout(receipt: ReceiptPayload, settings: ReceiptSettings): ReceiptElement[] {
  // The order here is the order on paper. Items are numbered by their place in the whole list,
  // exchanged and returned ones included.
  const elements = [
    ...head(receipt, settings),
    ...(settings.show_items
      ? receipt.items.flatMap((item, index) => describeItem(item, index, settings))
      : []),
    ...exchanges(receipt),
    ...sums(receipt, settings),
    ...account(receipt),
    ...foot(receipt, settings),
  ]
  // Comes last so that the text of every part passes through it, with labels and values already
  // joined.
  return elements.map(withoutControls)
}

/** A control character in a name would be a command to the printer: cut, or open the drawer. */
function withoutControls(element: ReceiptElement): ReceiptElement {
  // Goes over every field by its value, not its name, so a new text field is covered without a
  // change here. Lists, such as the lines beside a code, are cleaned entry by entry.
  const fields = Object.entries(element).map(([name, value]) => [
    name,
    Array.isArray(value) ? value.map(withoutControl) : withoutControl(value),
  ])
  return Object.fromEntries(fields) // the same fields, and text stays text
}

/** Imported names may have a line break between two words. */
const withoutControl = (value: unknown) =>
  stripControlChars(typeof value === 'string' ? value.replace(/[\t\r\n]+/g, ' ') : value)

/**
 * Blank lines are dropped: "A", an empty line and "B" give two lines. This has to happen before
 * the final cleaning, which turns line breaks into spaces.
 */
const linesOf = (text: string) => text.split(/[\r\n]+/).filter(line => line.trim())

function head(receipt: ReceiptPayload, settings: ReceiptSettings): ReceiptElement[] {
  // Leading marks are taken off because the label brings its own: "##12" and "12" both print as
  // "Bill: #12".
  const number = settings.show_sale_number && receipt.saleNumber.replace(/^#+/, '')
  // A field that is switched off or empty leaves a false or empty value here, which the filter
  // removes. So no label is printed without its value.
  const lines = [
    number && `Bill: #${number}`,
    settings.show_date && receipt.date,
    settings.show_cashier && receipt.cashier && `Cashier: ${receipt.cashier}`,
    ...(settings.show_business_address ? linesOf(receipt.businessAddress) : []),
    settings.show_business_phone && receipt.businessPhone && `Tel: ${receipt.businessPhone}`,
    settings.show_business_email && receipt.businessEmail,
    settings.show_business_tax && receipt.businessTax && `Tax: ${receipt.businessTax}`,
    settings.show_branch_name && receipt.branchName && `Branch: ${receipt.branchName}`,
  ].filter((line): line is string => Boolean(line))
  // An empty link, as when the code is switched off, sends the same lines out as small text, so
  // they are printed either way.
  const link = settings.show_barcode ? getBillPublicShortUrl(receipt.saleNumber) : ''
  const customer = receipt.customerName && `Customer: ${receipt.customerName}`
  return [
    ...(settings.show_business_name
      ? [
          {
            kind: 'text',
            text: receipt.businessName.toUpperCase(),
            size: 'title',
            isBold: true,
            isCentred: true,
          } as const,
        ]
      : []),
    ...(link
      ? [{ kind: 'code', link, size: settings.qr_size, lines } as const]
      : lines.map(text => ({ kind: 'text', text, size: 'small', isBold: true }) as const)),
    ...(customer ? [{ kind: 'text', text: customer, isBold: true } as const] : []),
    rule,
  ]
}

function describeItem(
  item: ReceiptItem,
  index: number,
  { show_item_code }: ReceiptSettings,
): ReceiptElement[] {
  // An item that carries both marks is shown as a return.
  const mark = item.is_exchange_return ? '[EXCHANGE RETURN]' : item.is_exchange ? '[EXCHANGE]' : ''
  const title = [
    `${index + 1}.`,
    item.name || 'Item',
    item.variant_name && `(${item.variant_name})`,
    show_item_code && item.item_code,
  ]
  // The first pair is quantity times price, before any discount. Only a discount adds the second
  // pair, with the amount taken off and the item's own total.
  const price = `${item.quantity} x ${formatReceiptAmount(item.price)} =`
  // `grossCents` counts in cents, the formatter takes rupees, hence the conversion between them.
  const gross = formatReceiptAmount(toRupees(grossCents(item)))
  const discount = `Disc:${formatDeduction(item.discount, formatCurrency)}`
  return [
    ...(mark ? [{ kind: 'text', text: mark, isBold: true } as const] : []),
    { kind: 'text', text: title.filter(Boolean).join(' '), isBold: true },
    { kind: 'pair', left: price, right: gross, indent: 3 },
    ...(item.discount
      ? [{ kind: 'pair', left: discount, right: `Total:${formatCurrency(item.total)}`, indent: 3 } as const]
      : []),
    ...(item.validity_note ? [{ kind: 'text', text: item.validity_note, indent: 3 } as const] : []),
    ...(item.warranty ? [{ kind: 'text', text: `Warranty: ${item.warranty}`, indent: 3 } as const] : []),
  ]
}

function exchanges({ exchangeDetails }: ReceiptPayload): ReceiptElement[] {
  // Without exchanges the rule and the heading are left out too.
  if (!exchangeDetails?.length) return []
  const details = exchangeDetails.flatMap((token): ReceiptElement[] => [
    { kind: 'text', text: `Token: ${token.tokenNumber}` },
    { kind: 'text', text: `Original Bill: ${token.originalBill}` },
    { kind: 'text', text: `Returned: ${token.returnedProducts}` },
    ...(token.returnedValue
      ? [{ kind: 'pair', left: 'Value:', right: formatCurrency(token.returnedValue) } as const]
      : []),
  ])
  return [rule, { kind: 'text', text: 'Exchange Details:', isBold: true }, ...details]
}

function sums(receipt: ReceiptPayload, settings: ReceiptSettings): ReceiptElement[] {
  const { show_subtotal, show_discount, show_tax, show_total } = settings
  // Zero stands for "hidden" as well as for "no discount", so one check decides about each row
  // below. Hiding the discounts removes only their rows: subtotal and total are printed as the
  // receipt gives them.
  const ofItems = show_discount ? itemDiscount(receipt) : 0
  const ofBill = show_discount ? receipt.discount : 0
  const row = (left: string, right: string): ReceiptElement => ({ kind: 'pair', left, right })
  // The two solid rules belong to the total and vanish with it. The payments follow in either
  // case, as `paymentFigures` returns them.
  return [
    rule,
    ...(show_subtotal ? [row('Subtotal', formatCurrency(receipt.subtotal))] : []),
    ...(ofItems ? [row('Item Disc', formatDeduction(ofItems, formatCurrency))] : []),
    ...(ofBill
      ? [row(receipt.is_refund ? 'Bill Disc' : 'Order Disc', formatDeduction(ofBill, formatCurrency))]
      : []),
    ...(show_tax && receipt.tax > 0 ? [row('Tax', formatCurrency(receipt.tax))] : []),
    ...(show_total
      ? [
          solidRule,
          {
            kind: 'pair',
            left: 'TOTAL',
            right: formatCurrency(receipt.total),
            size: 'total',
            isBold: true,
          } as const,
          solidRule,
        ]
      : []),
    ...paymentFigures(receipt, settings).map(({ method, amount }) =>
      row(method, formatReceiptAmount(amount)),
    ),
  ]
}

function account(receipt: ReceiptPayload): ReceiptElement[] {
  // Null means that the receipt has no account to show, and the whole section is left out.
  const figures = accountFigures(receipt)
  if (!figures) return []
  const { dueBefore, credit, dueAfter } = figures
  const centred = (text: string, size?: 'account'): ReceiptElement => ({
    kind: 'text',
    text,
    size,
    isBold: true,
    isCentred: true,
  })
  // Null prints as "--", so that a missing figure is not read as nothing owed; a real zero is
  // still formatted as an amount.
  const amount = (rupees: number | null) =>
    centred(rupees === null ? '--' : formatCurrency(rupees), 'account')
  // With credit on this bill the customer sees three figures, say 1200 before, 500 on this bill
  // and 1700 after. If the figure after it is null, the credit itself is printed there; a zero
  // stays zero. Without credit one figure is enough.
  const rows = credit
    ? [
        centred('DUE BEFORE THIS BILL'),
        amount(dueBefore),
        centred('CREDIT THIS BILL'),
        amount(credit),
        centred('TOTAL DUE AFTER'),
        amount(dueAfter ?? credit),
      ]
    : [centred('Amount due'), amount(dueAfter)]
  return [gap, solidRule, centred('ACCOUNT', 'account'), ...rows]
}

function foot(receipt: ReceiptPayload, settings: ReceiptSettings): ReceiptElement[] {
  // A message that is switched off or blank takes its rule with it. The credit line follows no
  // setting of the shop.
  const message = settings.show_footer_message ? linesOf(receipt.footer) : []
  const centred = (text: string, isBold = true): ReceiptElement => ({
    kind: 'text',
    text,
    size: 'small',
    isBold,
    isCentred: true,
  })
  return [
    ...(message.length > 0 ? [rule, ...message.map(line => centred(line))] : []),
    ...(CREDIT_LINE ? [centred(CREDIT_LINE, false)] : []),
  ]
}
