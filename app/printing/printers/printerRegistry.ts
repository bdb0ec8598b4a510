import { Refusal } from '../../../common/refusal'
import { sanitizeStringFields } from '../../../common/text/cleanText'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { announceRecord, createRecord } from '../../data/records/saveRecord'
import { matchesEntityRef, readShopRows } from '../../data/records/shopRows'
import type { ShellPrinter } from '../../foundation/shells/contract'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { listShellPrinters, removeShellPrinter } from '../dispatch/transports/shellPrinters'
import {
  isSet,
  ownPrinterRows,
  type Printer,
  type PrinterFields,
  type PrinterRow,
  toPrinters,
} from './printer'
import { storeChoice } from './printerChoice'

const KIND = 'pos_v3_printers'
const ENTITIES = [KIND, 'pos_v3_printer'] as const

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
  await save(async (tx, own, context) => {
    if (own.some(({ printer_name }) => printer_name === name)) {
      throw new Refusal(`Printer "${name}" already exists. Please use a different name.`)
    }
    const row = createRecord(tx, KIND, KIND, fields, context)
    return [{ row, action: 'create' }]
  })
}

/** What is given changes. A new default takes the mark from the person's other printers. */
export async function updatePrinter(id: string, changes: Partial<PrinterFields>): Promise<void> {
  const fields = sanitizeStringFields(changes)
  await save(async (tx, own) => {
    const printer = find(own, id)
    const others = isSet(fields.is_default)
      ? own.filter(row => row.pk !== printer.pk && isSet(row.is_default))
      : []
    const cleared = others.map(row => change(tx, row, { is_default: false }))
    return Promise.all([...cleared, change(tx, printer, fields)])
  })
}

export async function setDefaultPrinter(id: string): Promise<void> {
  // The shells know no default; what is wanted is that receipts go there.
  if (isInShell(id)) storeChoice('receipt', id)
  else await updatePrinter(id, { is_default: true })
}

export async function deletePrinter(id: string): Promise<void> {
  if (isInShell(id)) return removeShellPrinter(id)
  await save(async (tx, own) => {
    const printer = find(own, id)
    await queueRecordEdit(tx, printer, { entities: ENTITIES, action: 'delete', data: {} }, nowIsoUtc())
    tx.delete('tables', printer.pk)
    const heir = isSet(printer.is_default) && own.find(row => row.pk !== printer.pk)
    const promoted = heir ? [await change(tx, heir, { is_default: true })] : []
    return [{ row: printer, action: 'delete' }, ...promoted]
  })
}

interface Saved {
  row: PrinterRow
  action: 'create' | 'update' | 'delete'
}

const readOwnRows = async (context: UserContext, tx?: WriteTransaction) =>
  context.business_id && context.branch_id
    ? ownPrinterRows(await readShopRows<PrinterRow>(KIND, context, tx), context.user_id)
    : []

async function save(
  work: (tx: WriteTransaction, own: PrinterRow[], context: UserContext) => Promise<Saved[]>,
): Promise<void> {
  const context = await getCurrentUserContext()
  if (!context.user_id) throw new Refusal('User not authenticated')
  const saved = await writeTogether(['tables', 'outbox'], async tx =>
    work(tx, await readOwnRows(context, tx), context),
  )
  for (const { row, action } of saved) announceRecord(row, KIND, action, toPayload(row))
}

function find(own: PrinterRow[], id: string): PrinterRow {
  const printer = own.find(row => matchesEntityRef(row, id))
  if (!printer) throw new Refusal('Printer not found')
  return printer
}

async function change(
  tx: WriteTransaction,
  printer: PrinterRow,
  fields: Partial<PrinterFields>,
): Promise<Saved> {
  const now = nowIsoUtc()
  const row = { ...printer, ...fields, updated_at: now, _local_updated_at: now }
  tx.put('tables', row)
  await queueRecordEdit(tx, row, { entities: ENTITIES, action: 'update', data: toPayload(row) }, now)
  return { row, action: 'update' }
}

/** Printers travel whole. */
function toPayload(row: PrinterRow): Record<string, unknown> {
  const { pk, table, entity, server_id, id, local_id, _local_updated_at, ...data } = row
  return data
}
