import type { BalanceMove } from '../../../common/ledger/ledger'
import { readCents, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../http/refusal'
import { findRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Effects } from './effects'

/** No form takes it, and it would come off the totals of what was paid. */
export function refuseNegative(amount: unknown): void {
  if (readCents(amount) < 0) throw new Refusal(422, 'The amount cannot be below 0')
}

/** What an account holds is worked out here, from its opening balance on. */
export const balanceHolder: Effects = {
  create: (records, rows) =>
    records.createAll(
      rows.map(row => ({ ...row, current_balance: toRupees(readCents(row.opening_balance)) })),
    ),

  change(_records, holder, { current_balance, ...changes }) {
    if (changes.opening_balance === undefined) return changes
    const difference = readCents(changes.opening_balance) - readCents(holder.opening_balance)
    return { ...changes, current_balance: toRupees(readCents(holder.current_balance) + difference) }
  },
}

/** An account without server id gets its share when it arrives. What customers owe is added up in `debts.ts`. */
export async function moveBalances(records: RecordWriter, moves: BalanceMove[]): Promise<void> {
  const sums = new Map<string, BalanceMove>()
  for (const move of moves.filter(({ table, id }) => table === 'accounts' && isServerId(id))) {
    const key = `${move.table}:${move.id}`
    sums.set(key, { ...move, cents: move.cents + (sums.get(key)?.cents ?? 0) })
  }
  for (const { table, id, businessId, branchId, cents } of sums.values()) {
    const holder = cents !== 0 && (await findRecord(records, table, Number(businessId), Number(id)))
    // The account of another branch does not concern this one.
    if (!holder || (holder.branch_id ?? branchId) !== branchId) continue
    const current_balance = toRupees(readCents(holder.current_balance) + cents)
    await records.updateAll(table, [{ record: holder, changes: { current_balance } }])
  }
}
