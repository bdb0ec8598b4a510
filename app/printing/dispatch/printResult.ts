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
