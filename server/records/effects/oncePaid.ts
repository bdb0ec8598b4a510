import { sellLateVouchers } from '../../vouchers/bookVouchers'
import { findRecords } from '../read'
import type { RecordWriter } from '../write'
import { fitWaitingTokens } from './exchangeTokens'
import { findPaidByVouchersOf } from './unpaid'

/**
 * What these bills have sold is good only once it is paid: the drawer, the customer or the payment method that they name has
 * arrived after them.
 */
export async function bookOncePaid(records: RecordWriter, saleIds: number[]): Promise<void> {
  const sales = await findRecords(records, 'sales', records.businessIds[0] ?? 0, saleIds)
  if (sales.length === 0) return
  await sellLateVouchers(records, sales)
  records.postpone(fitWaitingTokens, [...saleIds, ...(await findPaidByVouchersOf(records, sales))])
}
