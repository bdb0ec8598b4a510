/*
 * Sends one sample to the printer chosen for each job it is given and folds the answers into a
 * single result. A remote printer that is offline stops the whole run before anything is sent;
 * after that the jobs run one by one. A job without a printer yields null and drops out of the
 * result, so that one chosen printer is enough for a test. Receipts leave through sendTestReceipt,
 * labels are rendered from a saved template and leave through sendLabel.
 */
import { getTemplatesV2 } from '../../../data/labels/templateStore'
import { getBusinessNameForLabels } from '../../../data/stickers/businessName'
import type { PrintResult } from '../../dispatch/printResult'
import { sendLabel } from '../../dispatch/sendLabel'
import { remoteUserOf } from '../../remote/remoteChoice'
import { UNAVAILABLE } from '../../remote/sendRemotePrint'
import { findLabelPrinter } from '../chosenLabelPrinter'
import { findReceiptPrinter } from '../chosenReceiptPrinter'
import { PRINT_DIALOG } from '../printerChoice'
import type { ReceiptPrinter } from '../receiptPrinter'
import { sendTestReceipt, testReceipt } from '../testReceipt'
import type { Surroundings } from './printerOptions'
import { isRemoteOnline } from './remoteOptions'

/**
 * Partial, since a transport without its own wording falls back to 'POS test print sent' in
 * testReceiptPrinter.
 */
const RECEIPT_SENT: Partial<Record<ReceiptPrinter['transport'], string>> = {
  localService: 'POS test print sent (localhost)',
  remote: 'POS test print sent to remote printer (V3 relay)',
  dialog: 'Receipt print dialog opened',
}

const failed = (message: string): PrintResult => ({ success: false, message })

/** A sample on each chosen printer; each may fail alone. Never throws. */
export async function runTestPrint(jobs: Surroundings[]): Promise<PrintResult> {
  // All jobs are looked at before the first is sent: with a receipt printer at hand and a remote
  // barcode printer offline, no receipt comes out either.
  const away = jobs.find(job => remoteUserOf(job.choice) && !isRemoteOnline(job))
  if (away) {
    return failed(
      away.role === 'receipt'
        ? 'Remote receipt printer is offline. Test unlocks when it comes back online.'
        : 'Remote barcode printer is offline. Test unlocks when it comes back online.',
    )
  }
  const results: PrintResult[] = []
  for (const job of jobs) {
    const result = job.role === 'receipt' ? await testReceiptPrinter(job) : await testLabelPrinter(job)
    if (result) results.push(result)
  }
  if (results.length === 0) return failed('Select at least one printer (POS or Barcode) to test')
  const failures = results.filter(({ success }) => !success)
  // One failure hides the successes: a receipt that was sent and a label that failed give success
  // false and only the "Barcode: …" message. If both fail, their messages are joined with "; ".
  const told = failures.length > 0 ? failures : results
  return { success: failures.length === 0, message: told.map(({ message }) => message).join('; ') }
}

async function testReceiptPrinter({ choice, printers }: Surroundings): Promise<PrintResult | null> {
  // Without a choice the receipt goes to the print dialog, whereas a label without a choice is not
  // tested at all.
  const printer = findReceiptPrinter(choice ?? PRINT_DIALOG, printers)
  if (!printer) return null
  const receipt = testReceipt([['Test Item', 1, 100]], { footer: 'POS printer test – Printer Settings' })
  const { success, message } = await sendTestReceipt(receipt, printer)
  // Compared by its exact text, so this must stand before the general failure, which would put the
  // raw message behind "POS:".
  if (message === UNAVAILABLE) return failed('POS: Sync V3 relay not connected or remote unavailable')
  if (!success) return failed(`POS: ${message || 'Print failed'}`)
  return { success, message: RECEIPT_SENT[printer.transport] ?? 'POS test print sent' }
}

async function testLabelPrinter({ choice, printers }: Surroundings): Promise<PrintResult | null> {
  const printer = choice && findLabelPrinter(choice, printers)
  if (!printer) return null
  try {
    // The default one comes first.
    const [template] = await getTemplatesV2()
    if (!template) return failed('Barcode: save a label template in V2 Designer first')
    // Loaded only once a template exists; if the load fails, the catch below turns it into a
    // failed result.
    const { renderTestLabels } = await import('../../labels/engine/renderLabels')
    const labels = await renderTestLabels(template, await getBusinessNameForLabels())
    // The labels carry two printer languages, and either one with content is enough; only when
    // both are blank is nothing sent.
    if (!(labels.zpl + labels.escpos).trim()) return failed('Barcode: Could not generate test label')
    const { success, message } = await sendLabel(labels, { printer })
    return { success, message: success ? 'Barcode test print sent' : `Barcode: ${message || 'Print failed'}` }
  } catch (error) {
    return failed(`Barcode: ${(error instanceof Error && error.message) || 'Print failed'}`)
  }
}
