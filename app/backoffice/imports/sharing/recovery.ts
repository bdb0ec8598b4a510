import { type ImportReceipt, receiptInScope } from '../../../../common/imports/receipts'
import { listUnsharedReceipts, markShared } from '../store/markers'
import { statusOf } from './requests'
import type { SharedImportClient } from './sharedImportClient'
import { withClient } from './withClient'

interface Recoverer {
  id: number
  business_id: number
  branch_id: number
}

/** False when the mark could not be written: the receipt is then sent once more, which does no harm. */
export async function shareReceipt(
  client: Pick<SharedImportClient, 'push'>,
  receipt: ImportReceipt,
): Promise<boolean> {
  await client.push(receipt.fileId ?? '', { progress: { [receipt.row_id]: { receipts: [receipt] } } })
  return markShared(receipt)
}

async function recoverImportOperations(user: Recoverer): Promise<number> {
  if (!navigator.onLine) return 0
  const own = (await listUnsharedReceipts()).filter(
    receipt => Number(receipt.user_id) === user.id && receiptInScope(receipt, user),
  )
  const failures: unknown[] = []
  let shared = 0
  for (const receipt of own) {
    const source = {
      businessId: Number(receipt.source_business_id ?? receipt.business_id),
      branchId: Number(receipt.source_branch_id ?? receipt.branch_id),
    }
    try {
      if (await withClient(user.id, source, client => shareReceipt(client, receipt))) shared++
    } catch (error) {
      // Of a deleted file nobody imports any more. The receipts behind a failed one must not wait for it.
      if (statusOf(error) === 404) await markShared(receipt)
      else failures.push(error)
    }
  }
  if (failures.length > 0) throw failures[0]
  return shared
}

const passes = new Map<string, Promise<number>>()

/** Shares the receipts of imports that are booked here and unknown to the other devices; gives their number. */
export function recoverImportOperationsOnce(user: Recoverer): Promise<number> {
  const key = `${user.id}:${user.business_id}:${user.branch_id}`
  const pass = passes.get(key) ?? recoverImportOperations(user).finally(() => passes.delete(key))
  passes.set(key, pass)
  return pass
}
