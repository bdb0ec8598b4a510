/*
 * Renumbers a branch's supplier bills and carries the new numbers over to the stock movements that
 * name them. A stored flag and the branch of the current user decide whether it runs. Bills and
 * movements are then read and written through one transaction, where a map built from the bills
 * leads each movement to its new number. The flag follows once that work has succeeded.
 */
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { readSetting } from '../../foundation/settingsStore'
import { serverIdOf } from '../../storage/database/records'
import { writeTogether } from '../../storage/database/writeTogether'
import { readShopRows } from '../records/shopRows'
import { getSupplierBillAddedSortMs, writtenBillNumber } from '../suppliers/billNumbers'
import { readMovements } from './movementReads'

export type Renumbering =
  | { ok: true; count: number; movementsPatched: number }
  | { skipped: true; reason: 'no_branch' | 'already_done' | 'branch_mismatch' | 'no_bills' }

const skipped = (reason: Extract<Renumbering, { skipped: true }>['reason']): Renumbering => ({
  skipped: true,
  reason,
})

/**
 * Gives the bills of a branch one running number each, in the order in which they were entered, once for each device.
 * Only for branches with bills from before there were running numbers: it replaces every number, also a typed one.
 */
export async function runSupplierBillSequentialRenumberOnceForBranch(
  branchId: unknown,
): Promise<Renumbering> {
  const branch = readNumber(branchId)
  if (branch === null) return skipped('no_branch')
  const flag = `tavro_app:supplierBillSeqRenumber:v2:branch:${branch}` // one for all app slots
  if (readSetting(flag) === '1') return skipped('already_done')
  const context = await getCurrentUserContext()
  // The rows are read with the current user's context, so it has to belong to the branch asked
  // for. The flag stays unset here, and a later call under the right branch can still do the work.
  if (Number(context.branch_id) !== branch) return skipped('branch_mismatch')

  const now = nowIsoUtc()
  const times = { updated_at: now, _local_updated_at: now }
  const result = await writeTogether(['tables', 'stock_movements'], async tx => {
    const bills = (await readShopRows('supplier_bills', context, tx))
      .filter(bill => Number(bill.branch_id) === branch)
      .map(bill => ({ bill, addedAt: getSupplierBillAddedSortMs(bill) ?? 0 }))
      .sort(
        (a, b) =>
          a.addedAt - b.addedAt ||
          serverIdOf(a.bill) - serverIdOf(b.bill) ||
          (a.bill.pk < b.bill.pk ? -1 : 1),
      )
    // Holds ids and old numbers side by side. The prefixes keep an id of 12 apart from a bill
    // whose old number was the text '12'.
    const newNumbers = new Map<string, string>()
    // The position gives the number: bills entered at 09:00 and 08:00 become Bill-02 and Bill-01.
    for (const [index, { bill }] of bills.entries()) {
      const bill_number = writtenBillNumber(index + 1)
      const old = bill.bill_number?.trim()
      // When two bills had the same old number, the later one takes this entry. Movements are
      // therefore looked up by id first.
      if (old) newNumbers.set(`number:${old}`, bill_number)
      for (const id of [bill.server_id, bill.id, bill.local_id])
        if (id) newNumbers.set(`id:${id}`, bill_number)
      tx.put('tables', { ...bill, bill_number, ...times })
    }
    let movementsPatched = 0
    for (const movement of bills.length > 0 ? await readMovements('branch_id', [branch], context, tx) : []) {
      const bill_number =
        newNumbers.get(`id:${movement.bill_id || movement.supplier_bill_local_id}`) ??
        newNumbers.get(`number:${movement.bill_number?.trim()}`)
      // Movements without a known bill, or with the right number already, are neither written nor
      // counted.
      if (!bill_number || bill_number === movement.bill_number) continue
      tx.put('stock_movements', { ...movement, bill_number, ...times })
      movementsPatched++
    }
    return { count: bills.length, movementsPatched }
  })
  // An error in the transaction leaves the function before this point, so the flag does not hide a
  // failed run.
  try {
    localStorage.setItem(flag, '1')
  } catch {
    // It runs again next time, and comes to the same numbers.
  }
  if (result.count === 0) return skipped('no_bills')
  return { ok: true, ...result }
}
