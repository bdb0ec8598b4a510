import { isEscposPrintProtocol } from '../../../../common/labels/printProtocols'
import { FEED_AND_CUT } from '../../receipts/escpos/commands'

/** Labels in their printer's own language. */
export interface LabelPrintJob {
  zpl?: string
  escpos?: string
  /** One of `PRINT_PROTOCOLS`; without it the text that is there decides. */
  protocol?: string
  paper_width?: number
  /** No label but an order to the printer, such as to calibrate: the chosen speed and darkness leave it alone. */
  printerCommand?: boolean
}

export const protocolOf = ({ protocol, escpos, zpl }: LabelPrintJob) =>
  protocol || (escpos && !zpl ? 'escpos' : 'zpl_latin')

export const isEscposJob = (job: LabelPrintJob) => isEscposPrintProtocol(protocolOf(job))

const utf8 = new TextEncoder()

/** Commands and their parameters leave as one byte a character, letters beyond those as UTF-8. */
export const escposBytes = (text: string) =>
  Uint8Array.from(
    [...text].flatMap(letter => (letter <= '\xff' ? letter.charCodeAt(0) : [...utf8.encode(letter)])),
  )

const STICKER_BATCH_SIZE = 150

export function splitIntoStickerBatches<T>(list: readonly T[], size = STICKER_BATCH_SIZE): T[][] {
  const each = Math.max(1, Math.floor(size || STICKER_BATCH_SIZE))
  return Array.from({ length: Math.ceil(list.length / each) }, (_, index) =>
    list.slice(index * each, (index + 1) * each),
  )
}

const filled = (pieces: string[]) => pieces.map(piece => piece.trim()).filter(Boolean)

export const splitZplIntoJobs = (text: string) => filled(text.split(/(?=\^XA)/))

/** The pieces are not trimmed: the line feeds before a cut bring the label past the knife. */
export function splitEscposIntoJobs(text: string): string[] {
  if (!text.trim()) return []
  const jobs = text.split(FEED_AND_CUT).filter(piece => piece.trim())
  return jobs.length > 0 ? jobs.map(job => job + FEED_AND_CUT) : [text]
}

/** Few pieces of at most `limit` characters. No job is cut: a longer one is a piece of its own. */
export function packJobsToMaxBytes(jobs: readonly string[], limit: number): string[] {
  const pieces: string[] = []
  for (const job of jobs.filter(Boolean)) {
    const last = pieces.at(-1)
    if (last && last.length + 1 + job.length <= limit) pieces[pieces.length - 1] = `${last}\n${job}`
    else pieces.push(job)
  }
  return pieces
}
