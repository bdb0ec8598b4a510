import { extractBillIdFromInput } from '../../../common/sale/billLink'
import { awaitsMoney } from '../../../common/sale/returnValue'
import { getExchangeTokenByTokenNumber } from '../../data/returns/exchangeTokens'
import { getSaleByNumber, getSaleByNumberWithServerFallback } from '../../data/sales/billLookup'
import type { SaleWithItems } from '../../data/sales/saleLines'
import { belongsToScope } from '../../data/tillScope'
import { fetchRecords } from '../../sync/push/trueRecords'
import { showTillToast } from '../screen/feedback'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

export function openBillHistory(till: Till, view: 'bills' | 'tokens' = 'bills'): void {
  closeLayer(till, 'searchResults')
  closeLayer(till, 'saleComplete')
  openLayer(till, 'billHistory', { view })
}

/** What lies on the till, but for the results of a search, which come and go while somebody types. */
const topLayer = (till: Till) =>
  till.getState().layers.findLast(({ name }) => name !== 'searchResults' && name !== 'searchHistory')

const lastAsked = new WeakMap<Till, object>()

/** A receipt's QR code, or "#" and its number. False when there is no such bill. */
export async function openBillByCode(till: Till, code: string): Promise<boolean> {
  const number = extractBillIdFromInput(code)
  if (!number) return false
  const [asked, before, { bill: cart, entry }] = [{}, topLayer(till), till.getState()]
  lastAsked.set(till, asked)
  // A token's number looks the same, and must not wait for a server that may not answer.
  const token = code.startsWith('#') ? await getExchangeTokenByTokenNumber(number) : null
  if (token?.status === 'pending') return false
  const found = await (token ? getSaleByNumber : getSaleByNumberWithServerFallback)(number)
  if (!found) return false
  const bill = (await bringHere(till, found)) ?? found
  const top = topLayer(till)
  const now = till.getState()
  const isTyping = now.entry.searchText !== '' && now.entry.searchText !== entry.searchText
  const hasGoneOn = lastAsked.get(till) !== asked || now.bill !== cart || isTyping
  if (hasGoneOn || (top && top !== before)) {
    showTillToast(`Bill #${number} was found. Enter it again to open it.`)
    return true
  }
  openLayer(till, 'billDetails', { bill, startInSelectMode: !awaitsMoney(bill) })
  if (isOfOtherBranch(till, bill))
    showTillToast(`Bill ${number} is another branch’s. Only there can it be refunded or edited.`, 6000)
  else showTillToast(`Bill found${bill._loadedFromServerOnly ? ' (server)' : ''}: ${number}`)
  return true
}

/** Only to look at: this branch has neither its goods nor its money. */
export const isOfOtherBranch = (till: Till, bill: SaleWithItems) =>
  Boolean(bill._loadedFromServerOnly) && !belongsToScope(bill, till.scope)

/** With a new device's history still on its way, an old bill can be taken back or edited only once it is here. */
async function bringHere(till: Till, bill: SaleWithItems): Promise<SaleWithItems | null> {
  if (!bill._loadedFromServerOnly || isOfOtherBranch(till, bill)) return null
  const { id, business_id } = bill
  await fetchRecords('sales', [{ pk: '', server_id: Number(id), business_id: Number(business_id) }])
  return getSaleByNumber(bill.sale_number)
}
