/*
 * Prints the HTML of a receipt on A4 in one of two ways. With a named Windows printer and a shell
 * that takes finished pages, each page is drawn as a JPEG and all go over in one call; otherwise
 * the HTML is wrapped in a page for the print dialog. A missing name or capability comes back as a
 * failed result, but trouble while drawing or sending pages throws, so the caller must catch.
 */
import {
  hasDesktopCapability,
  isNativeDeviceApp,
  isWindowsDeviceApp,
  nativeDevice,
} from '../../../foundation/shells/nativeDevice'
import type { ReceiptPrinter } from '../../printers/receiptPrinter'
import { A4_RECEIPT_MARGIN_MM, type PrintableArea, renderA4Pages } from '../../receipts/page/a4Pages'
import type { PrintResult } from '../printResult'
import { printPage } from './printDialog'

/** What the desktop shell takes in one job. */
const MOST_CHARACTERS = 24 * 1024 * 1024

const refuse = (message: string): PrintResult => ({ success: false, message })

/** A receipt on A4 paper: straight to an installed Windows printer, everywhere else through the print dialog. */
export async function printSheets(html: string, printer: ReceiptPrinter | null): Promise<PrintResult> {
  // Other transports leave this undefined, so inside the Windows app a network printer, for one,
  // is refused below.
  const name = printer?.transport === 'shell' ? printer.windowsName : undefined
  if (isWindowsDeviceApp() && printer && printer.transport !== 'dialog') {
    if (!name) return refuse('Select an installed Windows receipt printer in Printer Settings.')
    if (!hasDesktopCapability('a4Queue')) return refuse('Update the Windows app to print A4 directly.')
  }
  if (name && hasDesktopCapability('a4Pages')) return printOnWindows(html, name)
  // The receipt's own padding is taken away, so that the page margin alone sets the border.
  const page = `<!doctype html><title>Receipt</title><style>
@page { size: A4; margin: ${isNativeDeviceApp() ? 0 : A4_RECEIPT_MARGIN_MM}mm }
body { margin: 0 } .receipt-a4 { padding: 0 !important }</style>${html}`
  return printPage(page, { paperSize: 'A4', ...(name && { windowsPrinter: name }) })
}

async function printOnWindows(html: string, windowsPrinter: string): Promise<PrintResult> {
  const area = hasDesktopCapability('a4PrintableArea')
    ? ((await nativeDevice.getA4PrintableArea({ windowsPrinter })) as PrintableArea) // the shell's own form
    : undefined
  const pages: string[] = []
  // Counts base64 characters, four for three bytes: the limit of 25,165,824 holds about 18 MiB of
  // pictures.
  let characters = 0
  for await (const page of renderA4Pages(html, area)) {
    const picture = page.toDataURL('image/jpeg', 0.96).split(',')[1] ?? ''
    characters += picture.length
    // Thrown before anything is sent, so no half receipt is printed.
    if (!picture || characters > MOST_CHARACTERS) throw new Error('The A4 print job is too large.')
    pages.push(picture)
  }
  const answer = (await nativeDevice.printA4Pages({ pages, windowsPrinter })) as
    | Partial<PrintResult>
    | undefined
  // Only an explicit false is a failure; a shell that answers nothing counts as success.
  return {
    success: answer?.success !== false,
    message: answer?.message || 'A4 job sent to the Windows printer',
  }
}
