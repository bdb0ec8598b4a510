import type { PaperWidth } from '../../../common/receipt/paper'
import { toByteText } from '../dispatch/transports/byteText'
import { plain } from '../receipts/escpos/columns'
import { LEFT } from '../receipts/escpos/commands'
import { drawReceipt } from '../receipts/escpos/drawing'
import type { PairElement, TextElement } from '../receipts/layout/elements'

/** Those of Sinhala and Tamil, say. */
const OTHER_LETTER = /[^\P{L}A-Za-z]/u

/** A line with letters that printers lack, as on receipts: no name comes out as question marks. Null for all others. */
export function drawnLine(element: TextElement | PairElement, paper: PaperWidth): string | null {
  if (!OTHER_LETTER.test(element.kind === 'pair' ? element.left + element.right : element.text)) return null
  try {
    return LEFT + toByteText(drawReceipt([element], paper))
  } catch (error) {
    console.warn('[Print] A line could not be drawn and is printed as text:', error)
    return null
  }
}

export function slipLine(text: string, paper: PaperWidth, look: Partial<TextElement> = {}): string {
  const start = text.trimStart()
  const element = { ...look, kind: 'text', text: start, indent: text.length - start.length } as const
  return drawnLine(element, paper) ?? `${plain(text)}\n`
}
