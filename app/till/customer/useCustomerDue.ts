/*
 * Reads the due of one account live. No account counts as 0 without a read, and the flag for
 * incoming changes is part of the key, so its turning leads to a fresh read.
 */
import { BALANCE_KINDS, getCustomerDue } from '../../data/customers/balances'
import type { RecordRef } from '../../data/records/saveRecords'
import { useLive } from '../../storage/live/useLive'
import { useRecordsComing } from '../../storage/live/useRecordsComing'

/** What stands on this account; null while nobody here knows. */
export function useCustomerDue(account: RecordRef | null) {
  const areChangesComing = useRecordsComing(true, 'changes') === true
  const read = async () => (account === null ? 0 : getCustomerDue(account))
  return useLive(BALANCE_KINDS, read, [account, areChangesComing])
}
