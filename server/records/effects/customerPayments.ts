import { paymentMoves } from '../../../common/ledger/ledger'
import { readCents } from '../../../common/money'
import { Refusal } from '../../http/refusal'
import type { Effects, Fields } from './effects'
import { keepFirstSum } from './firstSum'
import { expectLateCash } from './lateCash'
import { moveBalances } from './money'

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
  /** Whoever has paid stays: nobody pays his debt with the money of others. */
  async change(records, payment, { customer_id, customer_local_id, ...changes }, personId) {
    if (changes.amount !== undefined) requireAmount(changes)
    return { ...changes, ...(await keepFirstSum(records, payment, changes, personId)) }
  },
  afterChange: (records, before, after) => moveBalances(records, paymentMoves(before, after)),
}
