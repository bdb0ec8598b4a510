import { Refusal } from '../../../../common/refusal'
import { getSaleByNumber } from '../../../data/sales/billLookup'
import { leaveBillForTill } from '../../../data/sales/pendingBill'
import { emitAppEvent } from '../../../foundation/events'
import { currentEntry, replacePage } from '../../../foundation/pageHistory'

/** By then the dialog has given its place in the browser's history back. */
const HAND_OVER_MS = 100

/** Goes to the till and shows the sale there. `leave` is called once the sale is found. */
export async function showBillAtTill(saleNumber: string, leave: () => void): Promise<void> {
  const bill = await getSaleByNumber(saleNumber).catch(cause => {
    throw new Error(`Could not load bill: ${cause?.message || 'Unknown error'}`, { cause })
  })
  if (!bill) throw new Refusal(`Bill #${saleNumber} not found`)
  leaveBillForTill({ bill, saleNumber })
  leave()
  if (currentEntry().page !== 'pos') replacePage('pos')
  emitAppEvent('navigateToPage', { page: 'pos' })
  setTimeout(() => emitAppEvent('posOpenBill', { bill, saleNumber }), HAND_OVER_MS)
}
