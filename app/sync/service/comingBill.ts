import type { Kind } from '../../../common/records/kinds'
import { serverIdOf } from '../../storage/database/records'
import { fetchRecords } from '../push/trueRecords'
import { syncV3Client } from '../stream/client'
import { areRecordsComing } from './arrival'

/** The cashier waits for it. */
const ANSWER_WITHIN_MS = 4_000

type Coming = Parameters<typeof serverIdOf>[0] & { business_id?: unknown }

/**
 * What other tills have done to an old bill may be on its way to a new device like the bill itself. Whoever opens it sees it
 * as the server has it, and so does whoever takes goods of it back, or takes an exchange token for money. Without an answer
 * the till goes by what it has.
 */
export const fetchComing = (record: Coming, kind: 'sales' | 'exchange_tokens' = 'sales'): Promise<unknown> =>
  Promise.race([askServer(kind, record), new Promise(resolve => setTimeout(resolve, ANSWER_WITHIN_MS))])

async function askServer(kind: Kind, record: Coming): Promise<void> {
  const server_id = serverIdOf(record)
  // Without a stream the till hears of other tills only now and then.
  if (!server_id || (syncV3Client.isConnected() && !(await areRecordsComing('bills')))) return
  await fetchRecords(kind, [{ pk: '', server_id, business_id: Number(record.business_id) }])
}
