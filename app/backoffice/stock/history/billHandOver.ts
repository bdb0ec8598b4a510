import { Refusal } from '../../../../common/refusal'
import { getSaleByNumber } from '../../../data/sales/billLookup'
import { openBillAtTill } from '../../../data/sales/pendingBill'

/** Goes to the till and shows the sale there. `leave` is called once the sale is found. */
export async function showBillAtTill(saleNumber: string, leave: () => void): Promise<void> {
  const bill = await getSaleByNumber(saleNumber).catch(cause => {
    throw new Error(`Could not load bill: ${cause?.message || 'Unknown error'}`, { cause })
  })
  if (!bill) throw new Refusal(`Bill #${saleNumber} not found`)
  leave()
  openBillAtTill({ bill, saleNumber })
}
