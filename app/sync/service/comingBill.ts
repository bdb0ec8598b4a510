import type { StoredSale } from '../../../common/sale/records'
import { serverIdOf } from '../../storage/database/records'
import { fetchRecords } from '../push/trueRecords'
import { syncV3Client } from '../stream/client'
import { areRecordsComing } from './arrival'

/** The cashier waits for it. */
const ANSWER_WITHIN_MS = 4_000

/**
 * What other tills have done to an old bill may be on its way to a new device like the bill itself. Whoever opens it sees it
 * as the server has it, and so does whoever takes goods of it back. Without an answer the till goes by what it has.
 */
export const fetchComingBill = (bill: StoredSale): Promise<unknown> =>
  Promise.race([fetchBill(bill), new Promise(resolve => setTimeout(resolve, ANSWER_WITHIN_MS))])

async function fetchBill(bill: StoredSale): Promise<void> {
  const server_id = serverIdOf(bill)
  // Without a stream the till hears of other tills only now and then.
  if (!server_id || (syncV3Client.isConnected() && !(await areRecordsComing('bills')))) return
  await fetchRecords('sales', [{ pk: '', server_id, business_id: Number(bill.business_id) }])
}
