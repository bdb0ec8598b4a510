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
  change(_records, bill, changes) {
    if (bill.deleted_at) return {}
    const isClosing = changes.deleted_at || ['deleted', 'retrieved'].includes(String(changes.status))
    if (!isClosing) return changes
    const status = changes.status === 'retrieved' ? 'retrieved' : 'deleted'
    return { ...changes, status, deleted_at: changes.deleted_at ?? new Date().toISOString() }
  },
}
