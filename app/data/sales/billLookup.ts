import { sanitizeBillLookupId } from '../../../common/sale/billLink'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { getCurrentUserContext } from '../../auth/scope'
import { callServer } from '../../foundation/api'
import { stripStoreFields } from '../../storage/database/records'
import { onStored } from '../../storage/live/onStored'
import { belongsToScope, isSameScope } from '../tillScope'
import { findSaleRowByNumber } from './findSale'
import { attachSaleLines, type SaleWithItems } from './saleLines'

const MOST_CACHED = 100
/** The cashier waits for it, and so does whatever else the code may be. */
const ANSWER_WITHIN_MS = 4_000

const cache = new Map<string, SaleWithItems>()
/** Counts the invalidations: a bill that was being read during one is not kept. */
let generation = 0

onStored(['sales', 'sale_items'], () => {
  generation++
  cache.clear()
})

/** A bill of this branch by its number, for recall, reprint and exchange. */
export async function getSaleByNumber(number: unknown): Promise<SaleWithItems | null> {
  const scope = await getCurrentUserContext()
  const wanted = normalizeSaleNumberKey(number)
  if (!wanted || !scope.business_id || !scope.branch_id) return null

  const key = JSON.stringify([scope.user_id, scope.business_id, scope.branch_id, wanted])
  const held = cache.get(key)
  if (held) return held

  const begunIn = generation
  const row = await findSaleRowByNumber(number, scope)
  if (!row || !belongsToScope(row, scope)) return null
  const sale = await attachSaleLines(row, scope)

  const now = await getCurrentUserContext()
  if (!isSameScope({ ...now, id: now.user_id }, { ...scope, id: scope.user_id })) return null
  if (begunIn === generation) keep(key, sale)
  return sale
}

function keep(key: string, sale: SaleWithItems): void {
  const [oldest] = cache.keys()
  if (oldest !== undefined && cache.size >= MOST_CACHED) cache.delete(oldest)
  cache.set(key, sale)
}

interface PublicBill {
  sale?: StoredSale
  items?: StoredSaleLine[]
}

/** Also finds bills that this device does not hold, typed or as a pasted link. The server's answer is not stored. */
export async function getSaleByNumberWithServerFallback(input: unknown): Promise<SaleWithItems | null> {
  const number = sanitizeBillLookupId(input)
  if (!number) return null
  const own = await getSaleByNumber(number)
  // On a new device the lines of old bills come after the bills.
  if (own?.items.length) return own

  const { business_id, branch_id } = await getCurrentUserContext()
  if (!business_id) return own
  const query = new URLSearchParams({ business_id: String(business_id) })
  if (branch_id) query.set('branch_id', String(branch_id))
  const path = `/api/v1/public/bills/${encodeURIComponent(number)}?${query}`
  const answer = await callServer<PublicBill>(path, { token: null, timeoutInMs: ANSWER_WITHIN_MS })
  const sale = answer.ok ? answer.data?.sale : null
  if (!sale || Number(sale.business_id) !== business_id) return own
  return {
    ...stripStoreFields(sale),
    server_id: sale.id,
    customer_name: sale.customer_name || null,
    items: (answer.data as PublicBill).items?.map(stripStoreFields) ?? [], // an answer with a sale, as checked above
    _loadedFromServerOnly: true,
  }
}
