import type { ReceiptPayload } from '../../../common/receipt/receiptPayload'
import { normalizeReceiptSettings, type StoredReceiptSettings } from '../../../common/receipt/receiptSettings'
import { loadScripts } from '../../documents/scriptFonts'
import { isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import { chosenReceiptPrinter, whyNoPrinter } from '../printers/chosenReceiptPrinter'
import type { ReceiptPrinter } from '../printers/receiptPrinter'
import { DRAWER_PULSE, joinBytes } from '../receipts/escpos/commands'
import { prepareReceiptBytes } from '../receipts/escpos/prepareReceiptBytes'
import { generateA4ReceiptHTML } from '../receipts/page/a4Receipt'
import { generateThermalPreviewHTML } from '../receipts/page/rollPage'
import { sendRemotePrint } from '../remote/sendRemotePrint'
import type { PrintResult } from './printResult'
import { printPage } from './transports/printDialog'
import { printSheets } from './transports/sheets'
import type { PrintOptions } from './transports/transport'
import { transportTo } from './transports/transportTo'

interface SendOptions extends PrintOptions {
  /** In place of the chosen one, for a test print. */
  printer?: ReceiptPrinter
  /** The drawer opens as the receipt begins. */
  openDrawer?: boolean
  /** The job came from another device, and nobody is here to answer a dialog. */
  isUnattended?: boolean
}

/** Prints a receipt in the shop's form, on the road that its printer needs. Never throws. */
export async function sendReceipt(
  receipt: ReceiptPayload,
  template: StoredReceiptSettings | null,
  { isAsked, job, openDrawer, isUnattended, ...options }: SendOptions,
): Promise<PrintResult> {
  try {
    const printer = options.printer ?? (await chosenReceiptPrinter())
    const settings = normalizeReceiptSettings(template)
    if (printer?.transport === 'remote') {
      const data = {
        ...receipt,
        paper_width: settings.paper_width ?? 80,
        receipt_settings: template ?? {},
        open_drawer: openDrawer === true,
      }
      const sent = await sendRemotePrint(printer.userId, 'print_receipt', data, receipt.saleNumber)
      return { ...sent, isRemote: true }
    }
    const refusal = isUnattended && whyNotUnattended(printer, settings.use_a4_receipt)
    if (refusal) return { success: false, message: refusal }
    if (settings.use_a4_receipt) return await printSheets(generateA4ReceiptHTML(receipt, settings), printer)

    const paper = settings.paper_width ?? printer?.paperWidth ?? 80
    const transport = printer && transportTo(printer)
    if (transport) {
      await loadScripts()
      const bytes = prepareReceiptBytes(receipt, settings, paper)
      return await transport.print(openDrawer ? joinBytes([DRAWER_PULSE, bytes]) : bytes, { isAsked, job })
    }
    // A dialog that nobody asked for would stop a till without printer after every sale.
    if (!printer && !isAsked && !isWindowsDeviceApp()) return { success: false, message: whyNoPrinter() }
    return await printPage(generateThermalPreviewHTML(receipt, settings, paper), { paperWidth: paper })
  } catch (error) {
    console.error('[Print] The receipt was not printed:', error)
    return {
      success: false,
      message: (error instanceof Error && error.message) || 'Could not print the bill.',
    }
  }
}

/** The sentence for a job that would wait in a dialog of a shell; null when it can print by itself. */
function whyNotUnattended(printer: ReceiptPrinter | null, isA4: boolean): string | null {
  if (isWindowsDeviceApp()) {
    const isDialog = !printer || printer.transport === 'dialog'
    return isDialog ? 'Select a Windows receipt printer for unattended printing.' : null
  }
  return isA4 && printer?.transport === 'shell'
    ? 'Android A4 printing requires confirmation on the receiving device. Select a thermal receipt format for remote printing.'
    : null
}
