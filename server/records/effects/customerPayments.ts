import { paymentMoves } from '../../../common/ledger/ledger'
import { readCents } from '../../../common/money'
import { isFullRole } from '../../../common/staff/permissions'
import { findMemberById } from '../../accounts/rights'
import { Refusal } from '../../http/refusal'
import type { NewRow, RecordWriter } from '../write'
import type { Effects, Fields } from './effects'
import { findPersonName, keepFirstSum } from './firstSum'
import { expectLateCash } from './lateCash'
import { moveBalances } from './money'

/** Less than nothing would take money out of the drawer, unseen, and leave the customer with the debt. */
function requireAmount({ amount }: Fields): void {
  if (readCents(amount) <= 0) throw new Refusal(422, 'Payment amount must be greater than 0')
}

/** Accounts show who has taken the money, and no device of staff may choose. Owners give back what a server has lost. */
async function takerOf(records: RecordWriter, row: NewRow & Fields): Promise<unknown> {
  const { business_id, created_by, sent_by, created_by_name } = row
  const sender = await findMemberById(records, Number(sent_by ?? created_by), business_id)
  if (!sender || isFullRole(sender.role)) return created_by_name
  const maker = await findPersonName(records, Number(created_by))
  return sent_by ? `${maker}, sent by ${await findPersonName(records, Number(sent_by))}` : maker
}

/** A payment that names an account goes into it. */
export const customerPayments: Effects = {
  async create(records, rows) {
    const named: NewRow[] = []
    for (const row of rows) {
      requireAmount({ ...row })
      named.push(Object.assign({}, row, { created_by_name: await takerOf(records, row) }))
    }
    const created = await records.createAll(named)
    await moveBalances(
      records,
      created.flatMap(payment => paymentMoves(null, payment)),
    )
    await expectLateCash(records, created)
    return created
  },
  /** Whoever has paid stays, and whoever took it: nobody pays his debt with the money of others. */
  async change(records, payment, { customer_id, customer_local_id, created_by_name, ...changes }, personId) {
    if (changes.amount !== undefined) requireAmount(changes)
    return { ...changes, ...(await keepFirstSum(records, payment, changes, personId)) }
  },
  afterChange: (records, before, after) => moveBalances(records, paymentMoves(before, after)),
}
