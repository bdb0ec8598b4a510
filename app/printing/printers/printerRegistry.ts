import type { PrinterFields } from '../../../common/records/fields/printing'
import { Refusal } from '../../../common/refusal'
import { sanitizeStringFields } from '../../../common/text/cleanText'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { listRecords } from '../../data/records/listRecords'
import { type Records, saveRecords } from '../../data/records/saveRecords'
import { matchesEntityRef } from '../../data/records/shopRows'
import type { ShellPrinter } from '../../foundation/shells/contract'
import { listShellPrinters, removeShellPrinter } from '../dispatch/transports/shellPrinters'
import { isSet, ownPrinterRows, type Printer, type PrinterRow, toPrinters } from './printer'
import { storeChoice } from './printerChoice'

const KIND = 'pos_v3_printers'

/** The signed-in person's printers in this branch, followed by those that the host shell keeps for him. */
export async function getAllLocalPrinters(): Promise<Printer[]> {
  const context = await getCurrentUserContext()
  const [rows, inShell] = await Promise.all([
    readOwnRows(context),
    listShellPrinters().catch(error => {
      console.warn('[Printers] The app around this page did not list its printers:', error)
      return []
    }),
  ])
  return [...toPrinters(rows), ...inShell.map(fromShell)]
}

const isInShell = (id: string) => /^(android|windows):/.test(id)

function fromShell({ id, name, barcode, width, transport, device, status }: ShellPrinter): Printer {
  return {
    id,
    localId: null,
    name: name || 'Unnamed',
    type: id.startsWith('windows:') ? 'windows' : 'android',
    connection: id,
    paperWidth: width,
    role: barcode ? 'barcode' : 'receipt',
    isDefault: false,
    shell: { transport, device },
    status: status || 'not_connected',
  }
}

/** Throws a `Refusal` for a name that the person already has. */
export async function addPrinter(given: PrinterFields): Promise<void> {
  const fields = { is_active: true, ...sanitizeStringFields(given) }
  const name = fields.printer_name
  await save(async (records, own) => {
    if (own.some(({ printer_name }) => printer_name === name)) {
      throw new Refusal(`Printer "${name}" already exists. Please use a different name.`)
    }
    await records.create(KIND, fields)
  })
}

/** What is given changes. A new default takes the mark from the person's other printers. */
export async function updatePrinter(id: string, changes: Partial<PrinterFields>): Promise<void> {
  const fields = sanitizeStringFields(changes)
  await save(async (records, own) => {
    const printer = find(own, id)
    const others = isSet(fields.is_default)
      ? own.filter(row => row.pk !== printer.pk && isSet(row.is_default))
      : []
    for (const other of others) await change(records, other, { is_default: false })
    await change(records, printer, fields)
  })
}

export async function setDefaultPrinter(id: string): Promise<void> {
  // The shells know no default; what is wanted is that receipts go there.
  if (isInShell(id)) storeChoice('receipt', id)
  else await updatePrinter(id, { is_default: true })
}

export async function deletePrinter(id: string): Promise<void> {
  if (isInShell(id)) return removeShellPrinter(id)
  await save(async (records, own) => {
    const printer = find(own, id)
    await records.remove(KIND, printer)
    const heir = isSet(printer.is_default) && own.find(row => row.pk !== printer.pk)
    if (heir) await change(records, heir, { is_default: true })
  })
}

const readOwnRows = async ({ business_id, branch_id, user_id }: UserContext) =>
  business_id && branch_id ? ownPrinterRows(await listRecords(KIND), user_id) : []

async function save(work: (records: Records, own: PrinterRow[]) => Promise<void>): Promise<void> {
  const { user_id } = await getCurrentUserContext()
  if (!user_id) throw new Refusal('User not authenticated')
  await saveRecords(async records => work(records, ownPrinterRows(await records.list(KIND), user_id)))
}

function find(own: PrinterRow[], id: string): PrinterRow {
  const printer = own.find(row => matchesEntityRef(row, id))
  if (!printer) throw new Refusal('Printer not found')
  return printer
}

/** Printers travel whole. */
function change(records: Records, printer: PrinterRow, changes: Partial<PrinterFields>) {
  const { printer_name, printer_type, connection_string, paper_width } = printer
  const { is_default, is_barcode_printer, is_active } = printer
  return records.update(KIND, printer, {
    ...{ printer_name, printer_type, connection_string, paper_width },
    ...{ is_default, is_barcode_printer, is_active },
    ...changes,
  })
}
