import type { StoredSale } from '../../../common/sale/records'
import { serverIdOf } from '../../storage/database/records'
import { fetchRecords } from '../push/trueRecords'
import { areRecordsComing } from './arrival'

/**
 * What other tills have done to an old bill may be on its way to a new device like the bill itself. Who opens it sees it as
 * the server has it.
 */
export async function fetchComingBill(bill: StoredSale): Promise<void> {
  const server_id = serverIdOf(bill)
  if (!server_id || !(await areRecordsComing('bills'))) return
  await fetchRecords('sales', [{ pk: '', server_id, business_id: Number(bill.business_id) }])
}
