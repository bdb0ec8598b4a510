import { readCents, sumOf, toRupees } from '../../../../common/money'
import type { ChequeBatchRow, RowId } from './rows'

/** What narrows the batch to the rows that are printed next. */
export interface BatchChoice {
  suppliers: readonly string[]
  bank: string | null
  ticked: readonly RowId[]
}

export const NO_BANK = { bank: null, ticked: [] }
export const NO_CHOICE: BatchChoice = { ...NO_BANK, suppliers: [] }

export const totalOf = (rows: readonly ChequeBatchRow[]) =>
  toRupees(sumOf(rows, row => readCents(row.amount)))

function groupsOf(rows: readonly ChequeBatchRow[], keyOf: (row: ChequeBatchRow) => string) {
  const groups = new Map<string, ChequeBatchRow[]>()
  for (const row of rows) groups.get(keyOf(row))?.push(row) ?? groups.set(keyOf(row), [row])
  return [...groups].map(([key, rows]) => ({ key, rows, bankName: rows[0]?.bankName || 'Bank' }))
}

const ofSuppliers = (rows: readonly ChequeBatchRow[], suppliers: readonly string[]) =>
  rows.filter(
    row => !row.fromTransaction || suppliers.length === 0 || suppliers.includes(row.supplierName ?? ''),
  )

/** All that the list shows. A supplier, bank or row that has left the batch is no longer chosen. */
export function viewBatch(rows: readonly ChequeBatchRow[], choice: BatchChoice, isFromLedger: boolean) {
  const named = rows.filter(row => row.fromTransaction && row.supplierName)
  const supplierGroups = groupsOf(named, row => row.supplierName ?? '').sort((a, b) =>
    a.key.localeCompare(b.key),
  )
  const suppliers = choice.suppliers.filter(name => supplierGroups.some(({ key }) => key === name))
  const narrowed = ofSuppliers(rows, suppliers)
  const bankGroups = groupsOf(narrowed, row => row.bankId)
  const bankGroup = bankGroups.find(({ key }) => key === choice.bank)
  const visible = bankGroup?.rows ?? narrowed
  const wanted = new Set(choice.ticked)
  const ticked = new Set(rows.map(({ id }) => id).filter(id => wanted.has(id)))
  const toPrint = isFromLedger || ticked.size > 0 ? visible.filter(({ id }) => ticked.has(id)) : visible
  const bank = bankGroup?.key ?? null
  return { isFromLedger, rows, supplierGroups, suppliers, bankGroups, bank, visible, ticked, toPrint }
}

export type BatchView = ReturnType<typeof viewBatch>

/** Selects a bank, with the ledger's cheques of these suppliers that are drawn on it. */
export function selectBank(
  rows: readonly ChequeBatchRow[],
  bank: string,
  suppliers: readonly string[],
): BatchChoice {
  const ticked = ofSuppliers(rows, suppliers).filter(row => row.fromTransaction && row.bankId === bank)
  return { suppliers, bank, ticked: ticked.map(({ id }) => id) }
}

/** The bank stays where these suppliers have cheques of it; where they have only one bank, that is taken. */
export function chooseBatchBank(
  rows: readonly ChequeBatchRow[],
  bank: string | null,
  suppliers: readonly string[],
): BatchChoice {
  const banks = [
    ...new Set(ofSuppliers(rows, suppliers).flatMap(row => (row.fromTransaction ? [row.bankId] : []))),
  ]
  const chosen = banks.find(id => id === bank || banks.length === 1)
  return chosen ? selectBank(rows, chosen, suppliers) : { ...NO_BANK, suppliers }
}
