import type { StoredSale } from '../../../common/sale/records'
import { serverIdOf } from '../../storage/database/records'
import { fetchRecords } from '../push/trueRecords'
import { areRecordsComing } from './arrival'

/** The cashier waits for it. */
const ANSWER_WITHIN_MS = 4_000

let fetching: Promise<unknown> = Promise.resolve()

/**
 * What other tills have done to an old bill may be on its way to a new device like the bill itself. Who opens it sees it as
 * the server has it.
 */
export function fetchComingBill(bill: StoredSale): Promise<unknown> {
  fetching = fetchBill(bill)
  return fetching
}

/** Before goods of it are taken back. Without an answer the till goes by what it has. */
export const comingBillIsHere = () =>
  Promise.race([fetching, new Promise(resolve => setTimeout(resolve, ANSWER_WITHIN_MS))])

async function fetchBill(bill: StoredSale): Promise<void> {
  const server_id = serverIdOf(bill)
  if (!server_id || !(await areRecordsComing('bills'))) return
  await fetchRecords('sales', [{ pk: '', server_id, business_id: Number(bill.business_id) }])
}
