/*
 * Reads, adds, changes and removes the signed-in person's printers. Reading joins the saved rows
 * of the branch with the list of the host shell. Changes to saved rows run through `save`, which
 * hands the work both the person's own rows and the `records` to write with. Adding and updating
 * first pass `makeRoom`, which refuses a taken name and clears the old default. Shell printers
 * have no row here, so removing one is left to the shell.
 */
import type { PrinterFields } from '../../../common/records/fields/printing'
import { Refusal } from '../../../common/refusal'
import { sanitizeStringFields } from '../../../common/text/cleanText'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { listRecords } from '../../data/records/listRecords'
import { type Records, saveRecords } from '../../data/records/saveRecords'
import { matchesEntityRef } from '../../data/records/shopRows'
import type { ShellPrinter } from '../../foundation/shells/contract'
import { listShellPrinters, removeShellPrinter } from '../dispatch/transports/shellPrinters'
import { isPrinter, isSet, ownPrinterRows, type Printer, type PrinterRow, toPrinters } from './printer'
import { readChoice, storeChoice } from './printerChoice'

const KIND = 'pos_v3_printers'

/** The signed-in person's printers in this branch, followed by those that the host shell keeps for him. */
export async function getAllLocalPrinters({ probeNetwork = false } = {}): Promise<Printer[]> {
  const context = await getCurrentUserContext()
  // A shell that fails costs just its own printers, while a failed read of the saved rows rejects
  // the whole call.
  const [rows, inShell] = await Promise.all([
    readOwnRows(context),
    listShellPrinters({ probeNetwork }).catch(error => {
      console.warn('[Printers] The app around this page did not list its printers:', error)
      return []
    }),
  ])
  return [...toPrinters(rows), ...inShell.map(fromShell)]
}

function fromShell({ id, name, barcode, width, transport, device, status }: ShellPrinter): Printer {
  // A printer whose shell tells no status is marked as not connected, because `isUsable` takes a
  // missing status for ready.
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
  // Cleaning comes before the name check, so " Counter" cannot slip in beside "Counter".
  const fields = { is_active: true, ...sanitizeStringFields(given) }
  await save(async (records, own) => {
    await makeRoom(records, own, fields)
    await records.create(KIND, fields)
  })
}

/** No other printer may have the name, and a new default takes their mark. */
async function makeRoom(records: Records, others: PrinterRow[], fields: Partial<PrinterFields>) {
  const name = fields.printer_name
  // Case matters here: "Counter" and "counter" may stand side by side. The check runs before any
  // write, so a refusal leaves the old default alone.
  if (name && others.some(({ printer_name }) => printer_name === name)) {
    throw new Refusal(`Printer "${name}" already exists. Please use a different name.`)
  }
  if (!isSet(fields.is_default)) return
  // The rows are not split by role, so a label printer that becomes the default takes the mark
  // from a receipt printer.
  for (const other of others)
    if (isSet(other.is_default)) await records.update(KIND, other, { is_default: false })
}

/** What is given changes. */
export async function updatePrinter(id: string, changes: Partial<PrinterFields>): Promise<void> {
  const fields = sanitizeStringFields(changes)
  await save(async (records, own) => {
    const printer = find(own, id)
    // Without leaving the printer itself out, saving it under its unchanged name would be refused.
    const others = own.filter(row => row.pk !== printer.pk)
    await makeRoom(records, others, fields)
    // Sends the given fields alone, so that values another device changed meanwhile are not
    // overwritten.
    await records.update(KIND, printer, fields)
  })
}

export const setDefaultPrinter = (id: string) => updatePrinter(id, { is_default: true })

/**
 * The choice is cleared after the removal, so a removal that throws leaves the device's choice as
 * it was.
 */
export async function forgetPrinter(printer: Printer): Promise<void> {
  if (printer.shell) await removeShellPrinter(printer.id)
  else await removeRecord(printer.id)
  // A device must not go on naming a printer that is gone.
  const choice = readChoice(printer.role)
  // Compared with both ids, since the choice may still hold the one from before the server knew
  // the printer.
  if (choice && isPrinter(printer, choice)) storeChoice(printer.role, null)
}

const removeRecord = (id: string) =>
  save(async (records, own) => {
    const printer = find(own, id)
    await records.remove(KIND, printer)
    // The first other row in stored order inherits the mark; when the last printer goes, there is
    // no heir and nothing more is written.
    const heir = isSet(printer.is_default) && own.find(row => row.pk !== printer.pk)
    if (heir) await records.update(KIND, heir, { is_default: true })
  })

/**
 * Without a business or a branch there is nothing to list, and the result is empty rather than an
 * error.
 */
const readOwnRows = async ({ business_id, branch_id, user_id }: UserContext) =>
  business_id && branch_id ? ownPrinterRows(await listRecords(KIND), user_id) : []

async function save(work: (records: Records, own: PrinterRow[]) => Promise<void>): Promise<void> {
  const { user_id } = await getCurrentUserContext()
  if (!user_id) throw new Refusal('User not authenticated')
  // The rows are read inside the callback, so names and defaults are checked against what is
  // stored at the time of the change, not against a list that a screen read earlier.
  await saveRecords(async records => work(records, ownPrinterRows(await records.list(KIND), user_id)))
}

/**
 * Looks among the person's own active rows, so a printer that is switched off or belongs to
 * somebody else is also "not found".
 */
function find(own: PrinterRow[], id: string): PrinterRow {
  const printer = own.find(row => matchesEntityRef(row, id))
  if (!printer) throw new Refusal('Printer not found')
  return printer
}
