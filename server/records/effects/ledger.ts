import { balanceMoves, paymentMoves } from '../../../common/ledger/ledger'
import { transactionFault } from '../../../common/ledger/transactionFault'
import { Refusal } from '../../http/refusal'
import type { Effects, Fields } from './effects'
import { moveBalances } from './money'

function requireSound(transaction: Fields): void {
  const fault = transactionFault(transaction)
  if (fault) throw new Refusal(422, fault)
}

/**
 * Of two devices that print the same cheque, the second hears of the first by its mark, and takes back none but its own.
 * Whoever changes the status by hand means whatever stood there.
 */
function printMarkOf(transaction: Fields, changes: Fields): Fields {
  const { cheque_print_status: status, cheque_print_batch: mark } = transaction
  if (changes.cheque_print_status === undefined) return {}
  const sent = changes.cheque_print_batch ?? null
  const isOthers = status === 'printed' && sent !== null && sent !== mark
  const isPrintedAgain = changes.cheque_print_status === 'printed'
  if (isOthers && (mark || !isPrintedAgain)) return { cheque_print_status: status, cheque_print_batch: mark }
  return { cheque_print_batch: sent }
}

export const transactions: Effects = {
  async create(records, rows) {
    for (const row of rows) requireSound({ ...row })
    const created = await records.createAll(rows)
    await moveBalances(
      records,
      created.flatMap(transaction => balanceMoves(null, transaction)),
    )
    return created
  },
  change(_records, transaction, changes) {
    if (!changes.deleted_at) requireSound({ ...transaction, ...changes })
    return { ...changes, ...printMarkOf(transaction, changes) }
  },
  afterChange: (records, before, after) => moveBalances(records, balanceMoves(before, after)),
}

/** A payment that names an account goes into it. */
export const customerPayments: Effects = {
  async create(records, rows) {
    const created = await records.createAll(rows)
    await moveBalances(
      records,
      created.flatMap(payment => paymentMoves(null, payment)),
    )
    return created
  },
  afterChange: (records, before, after) => moveBalances(records, paymentMoves(before, after)),
}
