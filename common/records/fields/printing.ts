import type { StickerTemplate } from '../../labels/stickerTemplate'

export interface PrintingKinds {
  barcode_sticker_settings: Partial<StickerTemplate>
  pos_v3_printers: PrinterFields
}

/** Older records keep flags as numbers or text. */
export interface PrinterFields {
  /** One person has each name once in a branch. */
  printer_name: string
  /** "usb", "localhost", "network", "cloud" or "bluetooth". */
  printer_type: string
  /** The USB id, or host and port. */
  connection_string: string
  paper_width?: unknown
  auto_print?: unknown
  template_type?: string
  is_default?: unknown
  is_barcode_printer?: unknown
  is_active?: unknown
}
