import { holdUpdatesDuring } from '../../foundation/saleInProgress'
import { chosenLabelPrinter, type LabelPrinter } from '../printers/chosenLabelPrinter'
import { applyBarcodePrintOverrides, capBarcodePrintSpeed } from '../printers/labelPrinterProfile'
import { sendRemoteLabelPrint } from '../remote/sendRemoteLabels'
import { escposBytes, isEscposJob, type LabelPrintJob } from './labels/labelJob'
import type { PrintResult } from './printResult'
import { postToLocalhostPrintServer } from './transports/localPrintService'
import { transportTo } from './transports/transportTo'

const NO_LABEL_PRINTER = 'Please select a barcode printer in Printer Settings.'

export interface LabelOptions {
  /** In place of the chosen one. */
  printer?: LabelPrinter
  /** False where nobody could answer the browser's or the shell's question for the device. */
  isAsked?: boolean
  /** By this id a shell knows a job that comes twice. */
  job?: string
}

/** Prints labels on the chosen label printer, with the speed and darkness that are set for it. Never throws. */
export async function sendLabel(labels: LabelPrintJob, options: LabelOptions = {}): Promise<PrintResult> {
  try {
    const printer = options.printer ?? (await chosenLabelPrinter())
    if (!printer) return { success: false, message: NO_LABEL_PRINTER }
    const isEscpos = isEscposJob(labels)
    const rewrite = labels.printerCommand ? capBarcodePrintSpeed : applyBarcodePrintOverrides
    const text = isEscpos ? (labels.escpos ?? '') : rewrite(labels.zpl ?? '', printer)
    if (!text.trim()) return { success: false, message: 'No print data generated' }

    if (printer.transport === 'remote') {
      const job = isEscpos ? labels : { ...labels, zpl: text }
      return await sendRemoteLabelPrint(printer.userId, job)
    }
    return await holdUpdatesDuring(send(printer, text, isEscpos, options))
  } catch (error) {
    console.error('[Print] The labels were not printed:', error)
    return { success: false, message: (error instanceof Error && error.message) || 'Print failed' }
  }
}

async function send(
  printer: LabelPrinter,
  text: string,
  isEscpos: boolean,
  { isAsked = true, job }: LabelOptions,
): Promise<PrintResult> {
  // The print service has a printer of its own for labels, and takes them as text.
  if (printer.transport === 'localService') {
    return postToLocalhostPrintServer(printer.address, { type: 'barcode', content: text })
  }
  const bytes = isEscpos ? escposBytes(text) : new TextEncoder().encode(text)
  const result = await transportTo(printer)?.print(bytes, { isAsked, job, role: 'barcode' })
  return result ?? { success: false, message: NO_LABEL_PRINTER }
}
