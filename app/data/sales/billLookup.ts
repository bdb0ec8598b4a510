import { sanitizeBillLookupId } from '../../../common/sale/billLink'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { getCurrentUserContext } from '../../auth/scope'
import { callServer } from '../../foundation/api'
import { type DataUpdatedDetail, onAppEvent } from '../../foundation/events'
import { stripStoreFields } from '../../storage/database/records'
import { belongsToScope, isSameScope } from '../tillScope'
import { findSaleRowByNumber } from './findSale'
import { attachSaleLines, type SaleWithItems } from './saleLines'
import { SALE_LINE_TABLES, SALE_TABLES } from './storedSales'

export const SALE_BY_NUMBER_CACHE_MS = 15_000
const MOST_CACHED = 100

const cache = new Map<string, { sale: SaleWithItems; at: number }>()
/** Counts the invalidations: a bill that was being read during one is not kept. */
let generation = 0
let isFollowingChanges = false

export function invalidateSaleByNumberCache(): void {
  generation++
  cache.clear()
}

function followChanges(): void {
  if (isFollowingChanges) return
  isFollowingChanges = true
  onAppEvent('dataUpdated', detail => {
    if (concernsSales(detail)) invalidateSaleByNumberCache()
  })
}

/** The change stream names several kinds at once, in `entities`. */
function concernsSales({ entity, entities = [] }: DataUpdatedDetail = {}): boolean {
  const named = entity ? [entity, ...entities] : entities
  return named.length === 0 || named.some(name => [...SALE_TABLES, ...SALE_LINE_TABLES].includes(name))
}

/** A bill of this branch by its number, for recall, reprint and exchange. */
export async function getSaleByNumber(number: unknown): Promise<SaleWithItems | null> {
  const scope = await getCurrentUserContext()
  const wanted = normalizeSaleNumberKey(number)
  if (!wanted || !scope.business_id || !scope.branch_id) return null
  followChanges()

  const key = JSON.stringify([scope.user_id, scope.business_id, scope.branch_id, wanted])
  const held = cache.get(key)
  if (held && Date.now() - held.at < SALE_BY_NUMBER_CACHE_MS) return held.sale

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
  cache.set(key, { sale, at: Date.now() })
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
  if (own) return own

  const { business_id, branch_id } = await getCurrentUserContext()
  if (!business_id) return null
  const query = new URLSearchParams({ business_id: String(business_id) })
  if (branch_id) query.set('branch_id', String(branch_id))
  const path = `/api/v1/public/bills/${encodeURIComponent(number)}?${query}`
  const answer = await callServer<PublicBill>(path, { token: null })
  const sale = answer.ok ? answer.data?.sale : null
  if (!sale || Number(sale.business_id) !== business_id) return null
  return {
    ...stripStoreFields(sale),
    server_id: sale.id,
    customer_name: sale.customer_name || null,
    items: (answer.data as PublicBill).items?.map(stripStoreFields) ?? [], // an answer with a sale, as checked above
    _loadedFromServerOnly: true,
  }
}
