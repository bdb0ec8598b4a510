import type { Effects } from './effects'

/** A bill that was put aside is sold or thrown away once. Nothing that arrives later opens it again. */
export const heldBills: Effects = {
  create: (records, rows) =>
    records.createAll(
      rows.map(row => ({
        ...row,
        status: row.status || 'held',
        user_id: row.user_id ?? row.created_by ?? null,
      })),
    ),
  clashOf(bill, { status, close_id }) {
    if (!bill.deleted_at || status !== 'retrieved' || close_id === bill.close_id) return undefined
    return `Held bill #${bill.id} was already ${bill.status} at another till. Please check that it is not sold twice.`
  },
  change(_records, bill, changes) {
    if (bill.deleted_at) return {}
    const isClosing = changes.deleted_at || ['deleted', 'retrieved'].includes(String(changes.status))
    if (!isClosing) return changes
    const status = changes.status === 'retrieved' ? 'retrieved' : 'deleted'
    return { ...changes, status, deleted_at: changes.deleted_at ?? new Date().toISOString() }
  },
}
