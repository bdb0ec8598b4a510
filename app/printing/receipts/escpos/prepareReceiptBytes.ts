/*
 * Joins the whole print job in the order in which the printer acts on it: reset, centred logo,
 * body, cut. The body is a drawing, or the printer's own letters when drawing fails.
 */
import type { PaperWidth } from '../../../../common/receipt/paper'
import type { ReceiptPayload } from '../../../../common/receipt/receiptPayload'
import type { ReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { receiptLayout } from '../layout/receiptLayout'
import { receiptInColumns } from './columns'
import { CENTRE, FEED_AND_CUT, INITIALISE, joinBytes, LEFT, toBytes } from './commands'
import { drawReceipt } from './drawing'
import { logoCommand } from './logo'

/** Everything that a roll printer needs to print the receipt and to cut it off. */
export function prepareReceiptBytes(
  receipt: ReceiptPayload,
  settings: ReceiptSettings,
  paper: PaperWidth,
): Uint8Array {
  const logo = logoCommand(settings, paper)
  return joinBytes([
    toBytes(INITIALISE + CENTRE),
    ...(logo ? [logo, toBytes('\n')] : []),
    toBytes(LEFT),
    printBody(receipt, settings, paper),
    toBytes(FEED_AND_CUT),
  ])
}

function printBody(receipt: ReceiptPayload, settings: ReceiptSettings, paper: PaperWidth): Uint8Array {
  // Built outside the `try`, since both ways of printing need the elements: an error here goes to
  // the caller.
  const elements = receiptLayout(receipt, settings)
  try {
    // Gives its bytes only when the drawing is complete, so no half picture can stand before the
    // text.
    return drawReceipt(elements, paper)
  } catch (error) {
    console.warn('[Print] The receipt could not be drawn and is printed as text:', error)
    return toBytes(receiptInColumns(elements, paper))
  }
}
