/** The languages in which a label reaches its printer. The first stands in for an unknown one. */
export const PRINT_PROTOCOLS = [
  {
    id: 'zpl_latin',
    label: '1. ZPL — English / Latin',
    hint: 'Zebra ZPL with Font 0. Best for Zebra barcode printers. English, numbers, Rs.',
    isZpl: true,
    zplTextMode: 'latin',
  },
  {
    id: 'zpl_unicode',
    label: '2. ZPL — Unicode (Sinhala / Tamil)',
    hint: 'ZPL UTF-8 + Unicode font on printer (e.g. E:ARIUNI.FNT). For Sinhala product names.',
    isZpl: true,
    zplTextMode: 'unicode_font',
  },
  {
    id: 'escpos',
    label: '3. ESC/POS — Thermal printer',
    hint: 'For TSC / Xprinter / Epson receipt printers only — NOT for Zebra. Zebra printers must use option 1, 2, or 4.',
    isZpl: false,
    zplTextMode: null,
  },
  {
    id: 'zpl_image',
    label: '4. ZPL Image — any font (like PDF)',
    hint: 'Renders label as a picture on Zebra — uses designer fonts (Sinhala, custom fonts). Barcodes stay scannable. Best WYSIWYG on Zebra.',
    isZpl: true,
    zplTextMode: null,
  },
] as const

export type PrintProtocol = (typeof PRINT_PROTOCOLS)[number]

/** What a label template says of its printer's language. */
export interface ProtocolFields {
  print_protocol?: string | null
  zpl_text_mode?: string | null
}

export const isEscposPrintProtocol = (id: string | null | undefined) => /^escpos/i.test(id ?? '')

/** Older templates name only their text mode. */
export function getPrintProtocol(template: ProtocolFields | null | undefined): PrintProtocol {
  const wanted = template?.print_protocol || (template?.zpl_text_mode === 'unicode_font' && 'zpl_unicode')
  return PRINT_PROTOCOLS.find(({ id }) => id === wanted) ?? PRINT_PROTOCOLS[0]
}

/** A copy in which the two fields agree. */
export function syncTemplateProtocolFields<Template extends ProtocolFields>(template: Template) {
  const { id, zplTextMode } = getPrintProtocol(template)
  const zpl_text_mode: NonNullable<Template['zpl_text_mode']> | 'latin' | 'unicode_font' =
    zplTextMode ?? (template.zpl_text_mode || 'latin')
  return { ...template, print_protocol: id, zpl_text_mode }
}
