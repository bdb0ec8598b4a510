import type { PrinterFields } from '../../../common/records/fields/printing'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'

/** What a printer is for. */
export type PrinterRole = 'receipt' | 'barcode'

export type PrinterRow = TableRow & PrinterFields

/** A printer of a host shell, which keeps it itself. */
interface InShell {
  transport: string
  device?: string
}

export interface Printer {
  id: string
  /** By this id it may have been chosen before the server knew it. */
  localId: string | null
  name: string
  /** As stored, and "android" or "windows" for printers of a shell. */
  type: string
  connection: string
  paperWidth?: unknown
  autoPrint?: boolean
  role: PrinterRole
  isDefault: boolean
  shell?: InShell
  /** Where the shell tells it; of a USB printer the browser says it. */
  status?: string
}

export const isSet = (flag: unknown) => ['true', 't', '1'].includes(String(flag ?? ''))
const isOff = (flag: unknown) => ['false', '0'].includes(String(flag ?? ''))

export const isPrinter = ({ id, localId }: Printer, wanted: string) => wanted === id || wanted === localId

/** The active printers of one person among those of a branch. */
export function ownPrinterRows(rows: readonly PrinterRow[], userId: number | null): PrinterRow[] {
  const seen = new Set<string>()
  // Those that the server knows come first, as they are stored.
  return rows.filter(row => {
    if (isOff(row.is_active) || String(row.created_by ?? row.createdBy) !== String(userId)) return false
    const id = serverIdOf(row)
    // The answer to a create may have been lost: the server's copy and the device's own are then one printer.
    const isTwin = seen.has(id ? `id ${id}` : `name ${row.printer_name}`)
    seen.add(`id ${id}`).add(`name ${row.printer_name}`)
    return !isTwin
  })
}

/** The default first, then by name. */
export function toPrinters(rows: readonly PrinterRow[]): Printer[] {
  return rows
    .map(row => ({
      id: String(serverIdOf(row) || row.local_id),
      localId: row.local_id ?? null,
      name: row.printer_name || 'Unnamed',
      type: String(row.printer_type ?? ''),
      connection: String(row.connection_string ?? ''),
      paperWidth: row.paper_width,
      autoPrint: !isOff(row.auto_print),
      role: isSet(row.is_barcode_printer) ? ('barcode' as const) : ('receipt' as const),
      isDefault: isSet(row.is_default),
    }))
    .sort(
      (a, b) =>
        Number(b.isDefault) - Number(a.isDefault) || a.name.toLowerCase().localeCompare(b.name.toLowerCase()),
    )
}
