/*
 * Makes one product's label in the two forms a slip needs: control codes and letters for a receipt
 * printer, and HTML for the print dialog. Both forms share the template's choice of codes and, on
 * the page, of point sizes, so a change to the template reaches both. Neither is built until its
 * function is called with the paper width.
 */
import { formatCurrency } from '../../../common/receipt/amounts'
import { escapeHtml } from '../../../common/text/escapeHtml'
import { NORMAL, plain } from '../receipts/escpos/columns'
import { CENTRE, FEED_AND_CUT } from '../receipts/escpos/commands'
import type { Slip } from './slip'

export interface SimpleLabelData {
  productName: string
  barcode: string
  price: number
  sku?: string
  template?: 'compact' | 'standard'
}

const TALL = '\x1b!\x10'
const WIDE = '\x1b!\x20'
/**
 * Holds the 0x10 bit of TALL together with 0x01, since ESC ! sets all its modes in one byte.
 */
const TALL_AND_NARROW = '\x1b!\x11'

/** A product's label from a receipt printer. The bar code stands there as text. */
export function simpleLabel({ productName, barcode, price, sku, template }: SimpleLabelData): Slip {
  const isCompact = template === 'compact'
  // The compact label leaves the SKU out even where there is one.
  const codes = [...(sku && !isCompact ? [`SKU: ${sku}`] : []), barcode]
  const [nameSize, codeSize, priceSize] = isCompact ? [10, 8, 12] : [14, 10, 16]
  return {
    // Only the printer's text cuts the name, to 20 characters on 58 mm paper and else to 30; the
    // page shows it whole.
    text: paper =>
      [
        `${CENTRE}${isCompact ? TALL : WIDE}${plain(productName.slice(0, paper === 58 ? 20 : 30))}\n${NORMAL}`,
        ...codes.map(code => `${plain(code)}\n`),
        `${TALL_AND_NARROW}${formatCurrency(price)}\n${NORMAL}\n\n${FEED_AND_CUT}`,
      ].join(''),
    page: paper => `<div style="width:${paper}mm;margin:0 auto;border:1px solid #000;text-align:center">
<div style="font-size:${nameSize}pt;font-weight:bold">${escapeHtml(productName)}</div>
<div style="font-size:${codeSize}pt">${codes.map(escapeHtml).join('<br>')}</div>
<div style="font-size:${priceSize}pt;font-weight:bold">${formatCurrency(price)}</div></div>`,
  }
}
