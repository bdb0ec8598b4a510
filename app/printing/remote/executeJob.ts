/*
 * Prints the jobs of other devices on the printers that this device shares, one at a time. A job
 * waits for its turn, then sharing, printer detection and withdrawal are checked in that order
 * before it goes to the label printer or the receipt printer. The latter opens the drawer, lays
 * out a receipt or sends a ready slip. Each refusal and each unsuccessful print result becomes a
 * thrown error, so the caller needs to watch only the returned promise.
 */
import type { ReceiptPayload } from '../../../common/receipt/receiptPayload'
import { normalizeReceiptSettings } from '../../../common/receipt/receiptSettings'
import { loadScripts } from '../../documents/scriptFonts'
import { holdUpdatesDuring } from '../../foundation/saleInProgress'
import { isRecord } from '../../storage/outbox/payloadTimes'
import type { LabelPrintJob } from '../dispatch/labels/labelJob'
import type { PrintResult } from '../dispatch/printResult'
import { sendLabel } from '../dispatch/sendLabel'
import { sendReceipt } from '../dispatch/sendReceipt'
import type { PrintOptions } from '../dispatch/transports/transport'
import { transportTo } from '../dispatch/transports/transportTo'
import { NOT_CONNECTED } from '../dispatch/transports/usb'
import { autoDetectPrinters } from '../printers/detection'
import type { PrinterRole } from '../printers/printer'
import type { ReceiptPrinter } from '../printers/receiptPrinter'
import { getBusinessReceiptSettings } from '../receipts/template/businessReceiptSettings'
import type { PrintData } from './printJob'
import { productLabelZpl } from './productLabel'
import type { ReceivedJob } from './receiveJobs'
import { isSharingPrinters } from './remoteChoice'
import { sharedLabelPrinter, sharedReceiptPrinter, thisHost } from './sharedPrinters'
import { slipOfJob } from './slipOfJob'

/**
 * The tail of the queue. It lives in this window's memory, so a reload starts with an empty one.
 */
let lastJob: Promise<unknown> = Promise.resolve()

/** Prints a job of another device, after those that came before it. Whatever keeps its paper back is thrown. */
export function executeRemotePrintJob(job: ReceivedJob): Promise<void> {
  const mine = lastJob.then(() => run(job))
  // The tail swallows the failure, otherwise one failed job would keep every later one from
  // running. The caller still gets it through `mine`.
  lastJob = mine.catch(() => {})
  return holdUpdatesDuring(mine)
}

async function run(job: ReceivedJob): Promise<void> {
  if (!isSharingPrinters()) throw new Error('Remote Printing is disabled on this Windows device.')
  await autoDetectPrinters()
  // Waiting in the queue and detection take time, so the sender may have given up by now. From
  // here on the signal is not looked at again: a later withdrawal does not stop the print.
  job.withdrawn?.throwIfAborted()
  // An id passes only with 10 to 100 letters, digits, "_" or "-". One like "job 5" becomes
  // undefined, and the job prints without an id.
  const options = {
    isAsked: false,
    job: /^[\w-]{10,100}$/.test(job.command_id) ? job.command_id : undefined,
    isSlow: job.action === 'print_exchange_token',
  }
  const isLabel = job.action === 'print_label' || job.action === 'print_barcode'
  const { success, message } = await (isLabel
    ? printLabels(job.print_data, options)
    : printOnRoll(job, options))
  if (!success) throw new Error(message || 'Remote print failed.')
}

function noPrinter(role: PrinterRole): Error {
  const sentences = {
    windows: 'Select a Windows printer for this job in Printer Settings.',
    android: `Connect an Android ${role === 'barcode' ? 'label' : 'receipt'} printer in Printer Settings.`,
    web: NOT_CONNECTED[role],
  }
  return new Error(sentences[thisHost()])
}

/**
 * Blank text counts as missing, but the rest is returned untrimmed, since spaces and line ends may
 * belong to the commands.
 */
const textOf = (value: unknown) => (typeof value === 'string' && value.trim() ? value : undefined)

async function printLabels(data: PrintData, options: PrintOptions): Promise<PrintResult> {
  const printer = await sharedLabelPrinter()
  if (!printer) throw noPrinter('barcode')
  // Ready ZPL wins; a label is built from the product fields only when there is none.
  const labels: LabelPrintJob = {
    escpos: textOf(data.escpos),
    zpl: textOf(data.zpl) ?? productLabelZpl(data) ?? undefined,
    protocol: textOf(data.protocol),
    printerCommand: data.printerCommand === true,
  }
  if (!labels.escpos && !labels.zpl) throw new Error('The remote label has no printer commands.')
  return sendLabel(labels, { ...options, printer })
}

async function printOnRoll(job: ReceivedJob, options: PrintOptions): Promise<PrintResult> {
  const printer = await sharedReceiptPrinter()
  const transport = printer && transportTo(printer)
  if (!transport) throw noPrinter('receipt')
  // The drawer needs neither template nor fonts, so it opens before either is loaded.
  if (job.action === 'cash_open') return transport.openDrawer()
  if (job.action === 'print_receipt') return printReceipt(job, printer, options)

  const settings = normalizeReceiptSettings(await getBusinessReceiptSettings({ preferCache: true }))
  await loadScripts()
  const bytes = slipOfJob(job, settings, settings.paper_width ?? printer.paperWidth ?? 80)
  if (!bytes?.length) throw new Error('This remote print request has no supported printer data.')
  return transport.print(bytes, options)
}

async function printReceipt(
  { print_data, sale_number }: ReceivedJob,
  printer: ReceiptPrinter,
  options: PrintOptions,
): Promise<PrintResult> {
  const { receipt_settings, open_drawer, paper_width, ...sent } = print_data
  const own = await getBusinessReceiptSettings({ preferCache: true })
  // This device's own template wins as soon as it has one key; the sender's serves only where
  // there is none.
  const template =
    own && Object.keys(own).length > 0 ? own : isRecord(receipt_settings) ? receipt_settings : {}
  // The sender is this same program; what is no receipt fails in the layout, and he is told.
  const receipt = { ...sent, saleNumber: sent.saleNumber || sale_number } as ReceiptPayload
  // In a browser A4 would wait in a print dialog that nobody looks at.
  const form = thisHost() === 'web' ? { ...template, use_a4_receipt: false } : template
  return sendReceipt(receipt, form, {
    ...options,
    printer,
    isUnattended: true,
    openDrawer: open_drawer === true,
  })
}
