import type { ReceiptPayload } from '../../../common/receipt/receiptPayload'
import { normalizeReceiptSettings, type StoredReceiptSettings } from '../../../common/receipt/receiptSettings'
import { isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import { chosenReceiptPrinter } from '../printers/chosenReceiptPrinter'
import type { ReceiptPrinter } from '../printers/receiptPrinter'
import { prepareReceiptBytes } from '../receipts/escpos/prepareReceiptBytes'
import { generateA4ReceiptHTML } from '../receipts/page/a4Receipt'
import { generateThermalPreviewHTML } from '../receipts/page/rollPage'
import { sendRemotePrint } from '../remote/sendRemotePrint'
import { NO_PRINTER, type PrintResult } from './printResult'
import { printPage } from './transports/printDialog'
import { printSheets } from './transports/sheets'
import type { PrintOptions } from './transports/transport'
import { transportTo } from './transports/transportTo'

interface SendOptions extends PrintOptions {
  /** In place of the chosen one, for a test print. */
  printer?: ReceiptPrinter
}

/** Prints a receipt in the shop's form, on the road that its printer needs. Never throws. */
export async function sendReceipt(
  receipt: ReceiptPayload,
  template: StoredReceiptSettings | null,
  { isAsked, ...options }: SendOptions,
): Promise<PrintResult> {
  try {
    const printer = options.printer ?? (await chosenReceiptPrinter())
    const settings = normalizeReceiptSettings(template)
    if (printer?.transport === 'remote') {
      const data = { ...receipt, paper_width: settings.paper_width ?? 80, receipt_settings: template ?? {} }
      const sent = await sendRemotePrint(printer.userId, 'print_receipt', data, receipt.saleNumber)
      return { ...sent, isRemote: true }
    }
    if (settings.use_a4_receipt) return await printSheets(generateA4ReceiptHTML(receipt, settings), printer)

    const paper = settings.paper_width ?? printer?.paperWidth ?? 80
    const transport = printer && transportTo(printer)
    if (transport) return await transport.print(prepareReceiptBytes(receipt, settings, paper), { isAsked })
    // A dialog that nobody asked for would stop a till without printer after every sale.
    if (!printer && !isAsked && !isWindowsDeviceApp()) return { success: false, message: NO_PRINTER }
    return await printPage(generateThermalPreviewHTML(receipt, settings, paper), { paperWidth: paper })
  } catch (error) {
    console.error('[Print] The receipt was not printed:', error)
    return {
      success: false,
      message: (error instanceof Error && error.message) || 'Could not print the bill.',
    }
  }
}
