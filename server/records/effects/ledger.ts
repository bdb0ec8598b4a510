import { balanceMoves, paymentMoves } from '../../../common/ledger/ledger'
import { transactionFault } from '../../../common/ledger/transactionFault'
import { Refusal } from '../../http/refusal'
import type { Effects, Fields } from './effects'
import { moveBalances } from './money'

function requireSound(transaction: Fields): void {
  const fault = transactionFault(transaction)
  if (fault) throw new Refusal(422, fault)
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
    const { cheque_print_status, cheque_print_batch } = transaction
    // Of two devices that print the same cheque, the second hears of the first by this mark.
    const isTaken = [cheque_print_status, changes.cheque_print_status].every(status => status === 'printed')
    return isTaken && cheque_print_batch ? { ...changes, cheque_print_batch } : changes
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
