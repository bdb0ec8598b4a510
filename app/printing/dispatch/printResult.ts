/** What came of a print job. A failure always carries the sentence to show; no job throws. */
export interface PrintResult {
  success: boolean
  message: string
  /** The paper comes out at another device. */
  isRemote?: boolean
  /** The browser asked for the printer, and nobody chose one. */
  isCancelled?: boolean
}

export const NO_PRINTER = 'Please select a POS printer in Printer Settings.'

/** Somebody chose one, so it is missed: it was removed, or belongs to another person. */
export const PRINTER_GONE =
  'The receipt printer of this device is not among your printers. Please select one in Printer Settings.'

/** The job was sent, and may still come out: printed once more at once, the customer would get it twice. */
export const NO_ANSWER =
  'The printer has not answered in time. See whether the paper is out before you print again.'
