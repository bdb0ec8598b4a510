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
    if (!bill.deleted_at || close_id === bill.close_id) return undefined
    const told = `Held bill #${bill.id} was already ${bill.status} at another till.`
    if (status === 'retrieved') return `${told} Please check that it is not sold twice.`
    // Whoever deletes a bill hands back what was paid on it.
    const wasPaidOn = Object(bill.payments).partial_payments?.length > 0
    return status === 'deleted' && wasPaidOn
      ? `${told} Please check the money that was given back for it.`
      : undefined
  },
  change(_records, bill, changes) {
    if (bill.deleted_at) return {}
    const isClosing = changes.deleted_at || ['deleted', 'retrieved'].includes(String(changes.status))
    if (!isClosing) return changes
    const status = changes.status === 'retrieved' ? 'retrieved' : 'deleted'
    return { ...changes, status, deleted_at: changes.deleted_at ?? new Date().toISOString() }
  },
}
