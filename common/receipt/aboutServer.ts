import type { PrinterNetwork } from '../printers/networkPrinter'

/** What devices have to know of their server when they print. It comes with the receipt template. */
export interface AboutServer {
  /** The address that it was given for customers; '' for none. */
  public_url: string
  /** Null: it prints on no network printer. */
  network_printers: PrinterNetwork | null
}
