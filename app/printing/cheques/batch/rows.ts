import { type ChequePrintEntry, USUAL_PAYEE } from '../../../../common/cheques/cheque'
import { plainText } from '../../../../common/text/cleanText'

export type RowId = string | number

/** A cheque of the ledger that waits for the printer. */
export interface ReadyCheque {
  key: string
  amount: string
  date: string
  bankName: string
  supplierName: string
  notes: string
}

export interface ChequeBatchRow extends ChequePrintEntry {
  id: RowId
  /** Of a layout, or "bank-name:" and the name of a bank that has none. */
  bankId: string
  bankName: string
  /** Empty for a cheque that was typed here. */
  transactionKey: string
  fromTransaction?: boolean
  supplierName?: string
  notes?: string
  /** What the ledger says; `amount` is what is printed. */
  sourceAmount?: string
  printAmountEdited?: boolean
}

/** Its payment still says what was printed. */
export const isAsInLedger = (row: ChequeBatchRow, { key, amount, date }: ReadyCheque) =>
  key === row.transactionKey && amount === row.sourceAmount && date === row.date

type NamedBank = { id: string; name: string }

let lastId = 0

export function newRowId(): number {
  // Two that are made in one millisecond must differ for certain.
  lastId = Math.max(lastId + 1, Date.now() + Math.random())
  return lastId
}

export function findBankByName(banks: readonly NamedBank[], name: string): NamedBank | undefined {
  const wanted = plainText(name)
  if (!wanted) return undefined
  return (
    banks.find(bank => plainText(bank.name) === wanted) ??
    banks.find(bank => plainText(bank.name).includes(wanted))
  )
}

function batchRowFromTransaction(
  cheque: ReadyCheque,
  banks: readonly NamedBank[],
  printed: ChequePrintEntry,
): ChequeBatchRow {
  const { key, amount, date, bankName, supplierName, notes } = cheque
  const bank = findBankByName(banks, bankName)
  return {
    ...printed,
    id: `tx-${key}`,
    bankId: bank?.id ?? `bank-name:${plainText(bankName) || 'unknown'}`,
    bankName: bank?.name ?? (bankName || 'Bank'),
    payee: USUAL_PAYEE,
    amount,
    sourceAmount: amount,
    printAmountEdited: false,
    date,
    supplierName,
    notes,
    transactionKey: key,
    fromTransaction: true,
  }
}

/**
 * The ledger's cheques, then the typed ones. A cheque keeps the switches that the form had when it came. Its amount
 * and day follow the ledger, and a print amount holds until the ledger's own is corrected.
 */
export function mergeReadyChequesIntoBatch(
  batch: readonly ChequeBatchRow[],
  ready: readonly ReadyCheque[],
  banks: readonly NamedBank[],
  form: ChequePrintEntry,
): ChequeBatchRow[] {
  const known = new Map(batch.filter(row => row.fromTransaction).map(row => [row.transactionKey, row]))
  const ofLedger = ready.map(cheque => {
    const before = known.get(cheque.key)
    const row = batchRowFromTransaction(cheque, banks, before ?? form)
    const keepsAmount = before?.printAmountEdited && before.sourceAmount === cheque.amount
    return keepsAmount ? { ...row, amount: before.amount, printAmountEdited: true } : row
  })
  return [...ofLedger, ...batch.filter(row => !row.fromTransaction)]
}

export const transactionKeysOf = (rows: readonly ChequeBatchRow[]) =>
  rows.filter(row => row.fromTransaction).map(row => row.transactionKey)
