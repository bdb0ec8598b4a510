/*
 * Writes the roll receipt as a complete HTML document with its own page size and styles.
 * `receiptLayout` decides what stands on the receipt and in which order; `toHtml` turns each of
 * its elements into markup, and the results are joined in that order below the logo. The paper
 * width picks the printed width and the set of font sizes.
 */
import type { PaperWidth } from '../../../../common/receipt/paper'
import type { ReceiptPayload } from '../../../../common/receipt/receiptPayload'
import type { ReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { escapeHtml } from '../../../../common/text/escapeHtml'
import { PAGE_SCRIPTS } from '../../../documents/scriptFonts'
import { qrSvg } from '../billQr'
import type { ReceiptElement, TextSize } from '../layout/elements'
import { receiptLayout } from '../layout/receiptLayout'

/** The printer's driver leaves a margin of its own on each side. */
const PRINTED_MM: Record<PaperWidth, number> = { 58: 48, 80: 72 }

/**
 * Font sizes in CSS pixels. As with the printed widths above, a new paper width doesn't compile
 * until it has an entry here.
 */
const PIXELS: Record<PaperWidth, Record<TextSize, number>> = {
  58: { small: 9, body: 9.5, account: 12, total: 14, title: 16 },
  80: { small: 10, body: 11, account: 15, total: 18, title: 22 },
}

/** The roll receipt as a page, for printers that the system drives. */
export function generateThermalPreviewHTML(
  receipt: ReceiptPayload,
  settings: ReceiptSettings,
  paper: PaperWidth,
): string {
  const sizes = PIXELS[paper]
  // A print width of 384 gives 48 mm, just the printed width of 58 mm paper. The style's `width:
  // 100%` keeps a wider logo within the paper.
  const logo = settings.logo_preview
    ? `<img class="logo" src="${escapeHtml(settings.logo_preview)}" alt="" style="max-width:${settings.logo_print_width / 8}mm">`
    : ''
  // The page is as long as its content. On 58 mm paper the 48 mm column is centred, which leaves 5
  // mm on each side.
  return `<!doctype html>
<html><head><meta charset="utf-8"><title>Receipt</title><style>
@page { size: ${paper}mm auto; margin: 0 }
body { margin: 0; background: #fff; color: #000; font: ${sizes.body}px/1.3 ${PAGE_SCRIPTS}, "Courier New", Consolas, monospace }
.paper { width: ${PRINTED_MM[paper]}mm; margin: 0 auto; padding: 2mm 0; overflow-wrap: anywhere }
.pair { display: flex; flex-wrap: wrap; justify-content: space-between; column-gap: 1ch }
.pair span:last-child { margin-left: auto; white-space: nowrap }
.code { display: flex; gap: 2mm; justify-content: space-between; margin-bottom: 1mm }
.logo { display: block; margin: 0 auto 2mm; width: 100%; height: auto }
hr { border: 0; border-top: 1px dashed #000; margin: 1mm 0 } hr.solid { border-top: 2px solid #000 }
</style></head><body><div class="paper">${logo}${receiptLayout(receipt, settings)
    .map(element => toHtml(element, sizes))
    .join('')}</div></body></html>`
}

/**
 * Rules, gaps and codes return early; what remains is a text or a pair, and both share the styles
 * below.
 */
function toHtml(element: ReceiptElement, sizes: Record<TextSize, number>): string {
  if (element.kind === 'rule') return `<hr${element.isSolid ? ' class="solid"' : ''}>`
  if (element.kind === 'gap') return '<br>'
  if (element.kind === 'code') {
    const lines = element.lines.map(line => `<div>${escapeHtml(line)}</div>`).join('')
    // The size of the element adds to a base of 16 mm: a size of 4 gives a code 20 mm wide.
    const code = qrSvg(element.link, `${16 + element.size}mm`, 2)
    return `<div class="code" style="font-size:${sizes.small}px"><b>${lines}</b>${code}</div>`
  }
  // Unset options leave falsy entries, which are filtered out before joining. An indent of 2
  // becomes `padding-left:2ch`, two digits wide.
  const style = [
    element.size && `font-size:${sizes[element.size]}px`,
    element.isBold && 'font-weight:bold',
    element.indent && `padding-left:${element.indent}ch`,
    element.kind === 'text' && element.isCentred && 'text-align:center',
  ]
  const attribute = `style="${style.filter(Boolean).join(';')}"`
  // When both halves of a pair don't fit on one line, the right one wraps below and stays at the
  // right edge through its automatic margin.
  return element.kind === 'text'
    ? `<div ${attribute}>${escapeHtml(element.text)}</div>`
    : `<div class="pair" ${attribute}><span>${escapeHtml(element.left)}</span><span>${escapeHtml(element.right)}</span></div>`
}
