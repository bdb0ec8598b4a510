/*
 * Builds the receipt for a sheet as one HTML string: a style block, then a div with the business
 * and bill details, the items, the sums, the customer's account and the closing lines. Each part
 * comes from its own function or a `tag` call, and a part with nothing to show is an empty string
 * that vanishes when the parts are joined. `tag` takes ready markup, so text is escaped before it
 * gets there, while `row` escapes for its callers. The class names matter beyond the styles:
 * `renderA4Pages` finds the receipt, the table head and the rows by them.
 */
import { formatCurrency, formatReceiptAmount } from '../../../../common/receipt/amounts'
import { accountFigures, sumRows } from '../../../../common/receipt/figures'
import { parsePaymentMethods } from '../../../../common/receipt/payments'
import type { ReceiptItem, ReceiptPayload } from '../../../../common/receipt/receiptPayload'
import type { ReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { escapeHtml } from '../../../../common/text/escapeHtml'
import { PAGE_SCRIPTS } from '../../../documents/scriptFonts'
import { getBillPublicShortUrl, qrSvg } from '../billQr'
import { CREDIT_LINE } from '../creditLine'

/** Everything hangs on the block's own class: the receipt is printed by itself and drawn for the PDF. */
const STYLE = `
.receipt-a4 { box-sizing: border-box; width: 100%; padding: 4mm; background: #fff; color: #000;
  font: 12px/1.4 ${PAGE_SCRIPTS}, Arial, Helvetica, sans-serif; overflow-wrap: anywhere }
.receipt-a4 * { box-sizing: border-box }
.receipt-a4 > * { break-inside: avoid }
.receipt-a4 > table.receipt-a4-items { break-inside: auto }
.receipt-a4 .head { display: flex; justify-content: space-between; gap: 24px; padding-bottom: 14px;
  border-bottom: 2px solid #000 }
.receipt-a4 .name { font-size: 22px; font-weight: bold; line-height: 1.2; margin-bottom: 4px }
.receipt-a4 .lines { white-space: pre-line }
.receipt-a4 .bill { display: flex; gap: 14px; max-width: 58%; align-items: flex-start }
.receipt-a4 .box { border: 1px solid #000; border-radius: 6px; padding: 8px 12px }
.receipt-a4 .box b.title { display: block; letter-spacing: .08em; margin-bottom: 4px }
.receipt-a4 .scan { width: 104px; text-align: center; font-size: 9px }
.receipt-a4 table { border-collapse: collapse; width: 100% }
.receipt-a4 .receipt-a4-items { table-layout: fixed; margin-top: 14px }
.receipt-a4 .receipt-a4-items thead { display: table-header-group }
.receipt-a4 .receipt-a4-items th { text-align: left; border-bottom: 2px solid #000; padding: 6px 5px }
.receipt-a4 .receipt-a4-items td { border-bottom: 1px solid #ccc; padding: 6px 5px; vertical-align: top }
.receipt-a4 tr { break-inside: avoid }
.receipt-a4 .number { text-align: right !important; font-variant-numeric: tabular-nums; white-space: nowrap }
.receipt-a4 .small { font-size: 10.5px; color: #444 }
.receipt-a4 .sums { width: 320px; margin: 14px 0 0 auto }
.receipt-a4 .sums td { padding: 3px 5px }
.receipt-a4 .sums td:first-child { color: #444; white-space: nowrap; vertical-align: top }
.receipt-a4 .sums td:last-child { font-weight: bold; white-space: pre }
.receipt-a4 .sums .total td { border-top: 2px solid #000; border-bottom: 2px solid #000; color: #000;
  font-size: 18px; font-weight: bold; padding: 6px 5px }
.receipt-a4 .box .sums .total td { font-size: 15px }
.receipt-a4 .foot { margin-top: 18px; padding-top: 10px; border-top: 1px solid #ccc; text-align: center;
  white-space: pre-line }
.receipt-a4 .credit { margin-top: 8px; text-align: center; font-size: 10px }`

/**
 * Numbers inside codes compare by value, so A2 comes before A10. Case makes no difference: a1 and
 * A1 count as equal and keep their order from the receipt.
 */
const byCode = new Intl.Collator('en', { numeric: true, sensitivity: 'base' })

/**
 * Empty content gives back the empty string instead of an empty element, which is how hidden parts
 * leave no gap. The content goes in as markup, so plain text must be escaped first.
 */
const tag = (name: string, className: string, content: string) =>
  content && `<${name} class="${className}">${content}</${name}>`
/**
 * Takes plain text for label and value and escapes both; markup passed in here would show up as
 * text.
 */
const row = (label: string, value: string, className = '') =>
  `<tr class="${className}"><td>${escapeHtml(label)}</td><td class="number">${escapeHtml(value)}</td></tr>`

/** The receipt for a sheet of paper: a part of a page, which the caller prints or turns into a PDF. */
export function generateA4ReceiptHTML(receipt: ReceiptPayload, settings: ReceiptSettings): string {
  // The direct children of this div are the blocks whose lower ends `measure` offers as places to
  // cut. A wrapper around them would leave the wrapper's end and the item rows as the only cuts.
  // The style element stands outside the div and so isn't measured as a block.
  return `<style>${STYLE}</style><div class="receipt-a4">${[
    head(receipt, settings),
    settings.show_items && receipt.items.length > 0 ? items(receipt.items) : '',
    sums(receipt, settings),
    account(receipt),
    settings.show_footer_message ? tag('div', 'foot', escapeHtml(receipt.footer)) : '',
    tag('div', 'credit', escapeHtml(CREDIT_LINE)),
  ].join('')}</div>`
}

/**
 * Two columns: the business on the left, the bill box and its QR code on the right.
 */
function head(receipt: ReceiptPayload, settings: ReceiptSettings): string {
  // The label depends on the text: with no phone number there is no lone "Tel: " either.
  const line = (isShown: boolean, text: string, label = '') =>
    isShown && text ? tag('div', 'lines', escapeHtml(label + text)) : ''
  // The label goes in unescaped, so it must stay a fixed string from this code; the text is
  // escaped.
  const fact = (isShown: boolean, label: string, text: string, isBold = false) =>
    isShown && text ? `<div>${label} ${isBold ? tag('b', '', escapeHtml(text)) : escapeHtml(text)}</div>` : ''
  // A logo set to 384 is held to 200 pixels here, one set to 120 keeps its 120.
  const logoWidth = Math.min(200, settings.logo_print_width)
  const logo =
    settings.logo_preview &&
    `<img src="${escapeHtml(settings.logo_preview)}" alt="" style="display:block;max-width:${logoWidth}px;max-height:76px;margin-bottom:8px">`
  // Leading # signs are taken off because one is put in front below: "##K7" and "K7" both show as
  // "#K7". An empty number stays empty, and `fact` then leaves the line out.
  const number = receipt.saleNumber.replace(/^#+/, '')
  // An empty link, whether the code is switched off or no public address is known, drops the whole
  // scan box, caption included.
  const link = settings.show_barcode ? getBillPublicShortUrl(number) : ''
  return `<div class="head"><div>${[
    logo,
    settings.show_business_name ? tag('div', 'name', escapeHtml(receipt.businessName)) : '',
    line(settings.show_business_address, receipt.businessAddress),
    line(settings.show_business_phone, receipt.businessPhone, 'Tel: '),
    line(settings.show_business_email, receipt.businessEmail),
    line(settings.show_business_tax, receipt.businessTax, 'Tax: '),
    line(settings.show_branch_name, receipt.branchName, 'Branch: '),
  ].join('')}</div><div class="bill"><div class="box"><b class="title">BILL</b>${[
    fact(true, 'Customer:', receipt.customerName, true),
    fact(settings.show_sale_number, 'No:', number && `#${number}`, true),
    fact(settings.show_date, 'Date:', receipt.date),
    fact(settings.show_cashier, 'Cashier:', receipt.cashier),
  ].join('')}</div>${link && tag('div', 'scan', `${qrSvg(link, '104px', 4)}Scan to view bill`)}</div></div>`
}

/**
 * Lists items with a code first, sorted by code, then those without one in the order of the
 * receipt.
 */
function items(all: readonly ReceiptItem[]): string {
  // `filter` gives a new array, so the sort in place below doesn't reorder the items of the
  // receipt itself.
  const withCode = all.filter(item => item.item_code)
  const sorted = [
    ...withCode.sort((a, b) => byCode.compare(a.item_code, b.item_code)),
    ...all.filter(item => !item.item_code),
  ]
  // One item with a code is enough for the column. Head and cells both depend on this flag; if
  // they differed, the cells would stand under the wrong names.
  const showsCode = withCode.length > 0
  // Name, width in pixels and whether the column is right-aligned, in the order of the cells
  // below. Width 0 sets none, so in the fixed table layout the item's name takes what is left: on
  // a sheet 719 pixels wide with the 4 mm padding, about 275 pixels beside the 414 of the others.
  const columns = [
    ['#', 28, true],
    ...(showsCode ? [['Code', 82, false]] : []),
    ['Item', 0, false],
    ['Qty', 48, true],
    ['Price', 88, true],
    ['Disc', 72, true],
    ['Amount', 96, true],
  ] as const
  const heads = columns.map(
    ([name, width, isNumber]) =>
      `<th${isNumber ? ' class="number"' : ''}${width ? ` style="width:${width}px"` : ''}>${name}</th>`,
  )
  // Items are numbered after sorting, so the numbers run from 1 down the sheet and needn't match
  // the order in the receipt.
  const rows = sorted.map((item, index) => {
    // The return is tested first, so a line that carries both flags is marked as a return.
    const mark = item.is_exchange_return ? '[EXCHANGE RETURN] ' : item.is_exchange ? '[EXCHANGE] ' : ''
    // Absent details fall out before joining, so no separator is left over: a variant "Red" and a
    // warranty "1 year" give "Red · Warranty: 1 year".
    const details = [item.variant_name, item.validity_note, item.warranty && `Warranty: ${item.warranty}`]
      .filter(Boolean)
      .join(' · ')
    // Inserts its argument as markup, which the bold amount needs; that is why the quantity is
    // escaped before it is passed in.
    const number = (text: unknown) => `<td class="number">${text}</td>`
    return `<tr>${[
      number(index + 1),
      showsCode ? `<td>${escapeHtml(item.item_code)}</td>` : '',
      `<td>${escapeHtml(mark + (item.name || 'Item'))}${details && ` <span class="small">· ${escapeHtml(details)}</span>`}</td>`,
      number(escapeHtml(item.quantity)),
      number(formatReceiptAmount(item.price)),
      number(item.discount ? formatReceiptAmount(item.discount) : ''),
      number(`<b>${formatReceiptAmount(item.total)}</b>`),
    ].join('')}</tr>`
  })
  return `<table class="receipt-a4-items"><thead><tr>${heads.join('')}</tr></thead><tbody>${rows.join('')}</tbody></table>`
}

/**
 * Puts the rows of `sumRows`, the total and the payments into one table, in that order.
 */
function sums(receipt: ReceiptPayload, settings: ReceiptSettings): string {
  // A hidden total leaves `false` in this list. The filter below takes it out, since joining would
  // otherwise print the word "false".
  const rows = [
    ...sumRows(receipt, settings).map(([label, amount]) => row(label, amount)),
    settings.show_total && row('Total', formatCurrency(receipt.total), 'total'),
    ...payments(receipt, settings),
  ]
  // With no row left the content is empty, and `tag` then gives no table at all.
  return tag('table', 'sums', rows.filter(Boolean).join(''))
}

/**
 * Gives finished table rows for the payment, in one of two forms depending on whether part of the
 * bill went on account.
 */
function payments(receipt: ReceiptPayload, settings: ReceiptSettings): string[] {
  const { paymentMethod, paidAmount, paidAtRegister, onAccountCredit, change } = receipt
  const { show_payment_method, show_paid_amount, show_change } = settings
  // Credit swaps the plain "Paid" row for two others. With 300 paid at the register and 700 on
  // account, the rows are "Credit / mixed", "Paid at register" 300 and "On account" 700; without
  // credit, the methods are listed and "Paid" shows the amount.
  const hasCredit = onAccountCredit > 0
  // Several methods are joined with line breaks below, and these show as separate lines because
  // the last cell of a sums row is styled `white-space: pre`.
  const methods = parsePaymentMethods(paymentMethod, paidAmount).map(
    ({ method, amount }) => `${method}: ${formatReceiptAmount(amount)}`,
  )
  const rows: [isShown: boolean, label: string, value: string][] = [
    [show_payment_method && methods.length > 0, 'Payment', hasCredit ? 'Credit / mixed' : methods.join('\n')],
    [show_paid_amount && hasCredit, 'Paid at register', formatReceiptAmount(paidAtRegister)],
    [show_paid_amount && hasCredit, 'On account', formatReceiptAmount(onAccountCredit)],
    [show_paid_amount && !hasCredit && paidAmount > 0, 'Paid', formatReceiptAmount(paidAmount)],
    [show_change && change > 0, 'Change', formatReceiptAmount(change)],
  ]
  // A hidden row gives an empty array, which `flatMap` dissolves, so the result holds just
  // strings.
  return rows.flatMap(([isShown, label, value]) => (isShown ? row(label, value) : []))
}

/**
 * The box with what the customer owes, or nothing when `accountFigures` has no figures for this
 * receipt.
 */
function account(receipt: ReceiptPayload): string {
  const figures = accountFigures(receipt)
  if (!figures) return ''
  // Null means that the amount isn't known. It is said in words, because a zero would tell the
  // customer that nothing is due.
  const amount = (rupees: number | null) => (rupees === null ? 'Unavailable' : formatCurrency(rupees))
  // Without credit on this bill, whether zero or absent, one row with the amount due is enough;
  // with credit the box shows the way from the old due to the new one.
  const rows = figures.credit
    ? [
        row('Due before this bill', amount(figures.dueBefore)),
        row('Credit on this bill', amount(figures.credit)),
        row('Total due after', amount(figures.dueAfter), 'total'),
      ]
    : [row('Amount due', amount(figures.dueAfter), 'total')]
  return `<div class="box" style="width:320px;margin:14px 0 0 auto"><b class="title">Customer account</b><table class="sums" style="width:100%;margin:0">${rows.join('')}</table></div>`
}
