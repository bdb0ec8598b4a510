/*
 * Prints a label job on another person's label printer by sending it through the relay in chunks.
 * The text is cut and checked first, then the printer is sought once, and then the chunks go out
 * in order, each waiting for the answer to the one before. The first failure ends the job, and its
 * message depends on whether earlier chunks were already accepted.
 */
import {
  isEscposJob,
  type LabelPrintJob,
  packJobsToMaxBytes,
  protocolOf,
  splitEscposIntoJobs,
  splitZplIntoJobs,
} from '../dispatch/labels/labelJob'
import type { PrintResult } from '../dispatch/printResult'
import { reachRemotePrinter, sendV3RelayPrintCommand, UNAVAILABLE } from './sendRemotePrint'

/**
 * Compared with a string's length, so it counts characters. It stays well below the limit on a
 * whole message, because JSON makes control characters longer.
 */
const V3_RELAY_PRINT_CHUNK_BYTES = 512 * 1024

/**
 * The keys serve three times: to pick the splitter, to read the text from the job, and to name the
 * field it travels in.
 */
const WAYS = {
  escpos: {
    split: splitEscposIntoJobs,
    tooLarge: (number: number, kib: number) =>
      `ESC/POS chunk ${number} is too large for V3 relay (${kib}KB). Print from the device with the USB printer.`,
    sent: (count: number) =>
      count > 1 ? `Sent ${count} ESC/POS chunks via V3 relay` : 'Sent ESC/POS via V3 relay',
  },
  zpl: {
    split: splitZplIntoJobs,
    tooLarge: (number: number, kib: number) =>
      `Label chunk ${number} is too large for V3 relay (${kib}KB). Use ZPL Latin or print locally.`,
    sent: (count: number) =>
      count > 1 ? `Sent ${count} label chunks via V3 relay` : 'Sent to remote printer via V3 relay',
  },
}

const PARTLY_PRINTED = 'Some of the labels are out already: print only those that are missing.'

const failed = (message: string): PrintResult => ({ success: false, message })
const kibOf = (text: string) => Math.ceil(text.length / 1024)

/** Prints on the label printer of a person at another device. Each chunk is out before the next is sent. */
export async function sendRemoteLabelPrint(userId: number, labels: LabelPrintJob): Promise<PrintResult> {
  const language = isEscposJob(labels) ? 'escpos' : 'zpl'
  const way = WAYS[language]
  const text = labels[language] ?? ''
  if (!text.trim()) return failed('No print data generated')
  // A text that fits goes out whole and is never split.
  const fits = (chunk: string) => chunk.length <= V3_RELAY_PRINT_CHUNK_BYTES
  const chunks = fits(text) ? [text] : packJobsToMaxBytes(way.split(text), V3_RELAY_PRINT_CHUNK_BYTES)
  // Before the first label is out, so that the whole job can be printed elsewhere.
  const large = chunks.find(chunk => !fits(chunk))
  // Counted from 1 for the reader: a third chunk of 600,000 characters is reported as chunk 3 with
  // 586KB.
  if (large) return failed(way.tooLarge(chunks.indexOf(large) + 1, kibOf(large)))

  const printer = await reachRemotePrinter(userId, 'barcode')
  if (!printer) return failed(UNAVAILABLE)
  const { paper_width = 58, printerCommand } = labels
  const protocol = language === 'escpos' ? language : protocolOf(labels).toLowerCase()
  for (const [page_index, chunk] of chunks.entries()) {
    const page = { page_index, page_total: chunks.length }
    // The wait grows with the chunk: 60 seconds up to 30 KiB, and 301 seconds for a full 512 KiB.
    const result = await sendV3RelayPrintCommand(
      printer,
      'print_label',
      { [language]: chunk, protocol, paper_width, printerCommand, ...page },
      { ...page, timeoutMs: Math.max(60_000, 45_000 + 500 * kibOf(chunk)) },
    )
    // No result at all means that the connection did not take the chunk.
    if (result?.success) continue
    const { message } = result ?? failed('Remote printer relay disconnected')
    return failed(page_index > 0 ? `${message}. ${PARTLY_PRINTED}` : message)
  }
  return { success: true, message: way.sent(chunks.length), isRemote: true }
}
