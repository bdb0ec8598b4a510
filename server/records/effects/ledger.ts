import { balanceMoves, paymentMoves } from '../../../common/ledger/ledger'
import { transactionFault } from '../../../common/ledger/transactionFault'
import { readCents } from '../../../common/money'
import { Refusal } from '../../http/refusal'
import type { Effects, Fields } from './effects'
import { expectLateCash } from './lateCash'
import { moveBalances } from './money'

function requireSound(transaction: Fields): void {
  const fault = transactionFault(transaction)
  if (fault) throw new Refusal(422, fault)
}

/**
 * Of two devices that print the same cheque, the second hears of the first by its mark, or that somebody wrote the cheque
 * by hand, and takes back none but its own.
 * Whoever changes the status by hand means whatever stood there.
 */
function printMarkOf(transaction: Fields, changes: Fields): Fields {
  const { cheque_print_status: status, cheque_print_batch: mark } = transaction
  if (changes.cheque_print_status === undefined) return {}
  const sent = changes.cheque_print_batch ?? null
  const isOthers = status === 'printed' && sent !== null && sent !== mark
  if (isOthers) return { cheque_print_status: status, cheque_print_batch: mark ?? null }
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

/** Less than nothing would take money out of the drawer, unseen, and leave the customer with the debt. */
function requireAmount({ amount }: Fields): void {
  if (readCents(amount) <= 0) throw new Refusal(422, 'Payment amount must be greater than 0')
}

/** A payment that names an account goes into it. */
export const customerPayments: Effects = {
  async create(records, rows) {
    for (const row of rows) requireAmount({ ...row })
    const created = await records.createAll(rows)
    await moveBalances(
      records,
      created.flatMap(payment => paymentMoves(null, payment)),
    )
    await expectLateCash(records, created)
    return created
  },
  change(_records, _payment, changes) {
    if (changes.amount !== undefined) requireAmount(changes)
    return changes
  },
  afterChange: (records, before, after) => moveBalances(records, paymentMoves(before, after)),
}
