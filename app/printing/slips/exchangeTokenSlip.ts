/*
 * Makes the slip for an exchange token, as printer text and as a page, and sends it to be printed.
 * Both forms share the product lines and carry the token's id as a QR code to be scanned. For a
 * printer at another device the token's fields are sent instead of finished commands, and that
 * device builds the slip from them.
 */
import { formatQuantity, readCents, toRupees } from '../../../common/money'
import { formatCurrency } from '../../../common/receipt/amounts'
import type { PaperWidth } from '../../../common/receipt/paper'
import { escapeHtml } from '../../../common/text/escapeHtml'
import type { ExchangeToken } from '../../data/returns/exchangeTokens'
import { qrSvg } from '../receipts/billQr'
import { BOLD, COLUMNS, NORMAL, plain } from '../receipts/escpos/columns'
import { CENTRE, FEED_AND_CUT, LEFT, qrCommand, RIGHT } from '../receipts/escpos/commands'
import { slipLine } from './drawnLine'
import { feed, type Slip, sendSlip, slipPage } from './slip'

/**
 * Just the fields that a job from another device can fill; a further one would have to travel in
 * the print data too.
 */
type Token = Pick<ExchangeToken, 'token_id' | 'token_number' | 'original_bill_number' | 'products' | 'amount'>

/**
 * Must come before the output of qrCommand, as the printer applies it to the code that follows.
 */
const QR_MODEL_2 = '\x1d(k\x04\x001A2\x00'

/**
 * Gives two numbered parts per product, name and quantity, then the discount if there is one, and
 * the line total. Names are cut to 22 characters on 58 mm paper and to 32 on other paper.
 */
function productLines({ products }: Token, paper: PaperWidth): string[] {
  return products.flatMap((product, index) => {
    const discount = readCents(product.discount_amount)
    // The line total already has the discount taken off, so it is added back, in cents to stay
    // exact: 900 with a discount of 100 shows as 2 x 500 = 1,000, then -100, then 900.
    const gross = toRupees(readCents(product.line_total) + discount)
    return [
      `${index + 1}. ${(product.product_name || 'Unknown').slice(0, paper === 58 ? 22 : 32)}`,
      `   Qty: ${formatQuantity(product.quantity)} x ${formatCurrency(product.unit_price)} = ${formatCurrency(gross)}`,
      ...(discount > 0 ? [`   Discount: -${formatCurrency(product.discount_amount)}`] : []),
      `   Line Total: ${formatCurrency(product.line_total)}`,
    ]
  })
}

/** What the customer takes along, and the till scans when he comes to spend it. */
export function exchangeTokenSlip(token: Token): Slip {
  // A number stored with or without its sign prints alike: "#12" and "12" both give "#12".
  const numbers = `#${token.token_number.replace(/^#/, '')} | Bill: ${token.original_bill_number}`
  const total = `Total: ${formatCurrency(token.amount)}`
  return {
    isSlow: true,
    text(paper) {
      const rule = `${'-'.repeat(COLUMNS[paper])}\n`
      // Each line brings its own line end, hence the join without a separator further down.
      const goods = productLines(token, paper).map(line => slipLine(line, paper))
      return [
        ...['EXCHANGE TOKEN', token.token_id].map(line => `${CENTRE}${BOLD}${plain(line)}\n${NORMAL}`),
        `${LEFT}${plain(numbers)}\n${rule}`,
        goods.length > 0 ? `${goods.join('')}${rule}${RIGHT}${BOLD}${total}\n${NORMAL}${LEFT}\n` : '',
        `${CENTRE}${feed(2)}\n${QR_MODEL_2}${qrCommand(plain(token.token_id), 4)}`,
        `${feed(3)}\n${CENTRE}${NORMAL}Scan to redeem\n${feed(2)}\n${FEED_AND_CUT}`,
      ].join('')
    },
    page: paper =>
      slipPage(
        'Exchange token',
        paper,
        `<b>EXCHANGE TOKEN<br>${escapeHtml(token.token_id)}</b><br>${escapeHtml(numbers)}
<pre>${escapeHtml(productLines(token, paper).join('\n'))}</pre><b>${total}</b>
${qrSvg(token.token_id, '30mm', 2)}Scan to redeem`,
      ),
  }
}

/** Never throws: a failure carries the sentence to show. */
export const printExchangeToken = (token: Token) =>
  sendSlip(exchangeTokenSlip(token), { isPressed: true }, (_commands, paper) => [
    'print_exchange_token',
    {
      tokenId: token.token_id,
      tokenNumber: token.token_number,
      originalBillNumber: token.original_bill_number,
      products: token.products,
      totalDiscount: token.amount,
      paper_width: paper,
    },
  ])
