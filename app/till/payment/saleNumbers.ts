import { drawSaleNumber, normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import type { Till } from '../screen/tillStore'

const MOST_REMEMBERED = 300
const drawn: string[] = []

/** For a new sale: none that this till has drawn lately or sees among its bills. */
export function takeSaleNumber(till: Till): string {
  const seen = till.getState().feeds.recentBills.map(bill => normalizeSaleNumberKey(bill.sale_number))
  const number = drawSaleNumber(new Set([...drawn, ...seen]))
  drawn.push(number)
  if (drawn.length > MOST_REMEMBERED) drawn.shift()
  return number
}
