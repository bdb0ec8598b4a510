/*
 * Walks whole stores in pages of up to 256 records, so that a long read is split over many short
 * transactions. The exported reads each supply a range, and the shared generator carries the last
 * pk of one page into the next request as an open lower bound, so pages must arrive in pk order.
 * Since the pages don't share a transaction, the result is no picture of one moment: a write made
 * during a pause is seen if its key still lies ahead.
 */
import { getApiDateTimeMs } from '../../../common/time/time'
import { openOfflineTransaction } from '../database/connection'
import { yieldToMain } from '../database/pacing'
import { keyNameOf, storeOfTable } from '../database/records'
import { answer } from '../database/requests'
import type { StoreName, TableRow } from '../database/schema'
import { isOfBranch, LAST_TEXT } from './rows'

const PAGE = 256

interface ShopScope {
  business_id?: number | string | null
  branch_id?: number | string | null
}

/** Reads a large store without ever holding up the screen: one short transaction per page, a pause in between. */
async function* inPages(
  storeName: StoreName,
  readPage: (store: IDBObjectStore, after: string) => IDBRequest<TableRow[]>,
  failure: string,
): AsyncGenerator<TableRow[]> {
  for (let after = ''; ; ) {
    // An IndexedDB transaction ends once it has no requests left, so none can outlive the pause
    // below. The request has to follow the opening without another wait.
    const store = (await openOfflineTransaction(storeName, 'readonly')).objectStore(storeName)
    const page = await answer(readPage(store, after), failure)
    yield page
    const last = page.at(-1)
    // A short page is the last one. With exactly 512 records a third read is needed, and its empty
    // page is handed out too.
    if (!last || page.length < PAGE) return
    after = last.pk
    await yieldToMain()
  }
}

const behind = (pk: string) => (pk ? IDBKeyRange.lowerBound(pk, true) : null)

/** Every record of a table. */
export function recordsInPages(table: string): AsyncGenerator<TableRow[]> {
  const first = `${keyNameOf(table)}:`
  const readPage = (store: IDBObjectStore, after: string) =>
    store.getAll(IDBKeyRange.bound(after || first, first + LAST_TEXT, after !== ''), PAGE)
  return inPages(storeOfTable(table), readPage, 'Table read aborted')
}

/** Every product, or with a full scope those of one branch. */
export async function getProductsInPages<T = TableRow>(scope: ShopScope = {}): Promise<T[]> {
  const { business_id, branch_id } = scope
  const readPage = (store: IDBObjectStore, after: string) => {
    // Half a scope counts as none and gives the products of every branch.
    if (!business_id || !branch_id) return store.getAll(behind(after), PAGE)
    // IndexedDB tells 1 from "1", so ids given as text must become numbers to match numeric index
    // keys.
    const branch = [Number(business_id), Number(branch_id)]
    const range = IDBKeyRange.bound([...branch, after], [...branch, LAST_TEXT], after !== '')
    return store.index('business_branch_pk').getAll(range, PAGE)
  }
  const products: T[] = []
  for await (const page of inPages('products', readPage, 'Catalog read aborted')) {
    // The caller names the type of his products.
    products.push(...(page as T[]))
  }
  return products
}

/** When stock last came in, in milliseconds by product id. */
export async function getLatestStockInDates(scope: ShopScope): Promise<Record<string, number>> {
  const readPage = (store: IDBObjectStore, after: string) => store.getAll(behind(after), PAGE)
  const latest: Record<string, number> = {}
  for await (const page of inPages('stock_movements', readPage, 'Stock date read aborted')) {
    for (const movement of page) {
      if (!isStockIn(movement, scope)) continue
      const id = String(movement.product_id)
      const at = getApiDateTimeMs(movement.created_at || movement.updated_at)
      // Pages come by pk and not by time, hence the comparison. A product without a time above 0
      // gets no entry.
      if (at > (latest[id] ?? 0)) latest[id] = at
    }
  }
  return latest
}

/**
 * A movement without business passes, but one without branch fails as soon as a branch is asked
 * for, although isOfBranch alone would accept it.
 */
function isStockIn(movement: TableRow, { business_id, branch_id }: ShopScope): boolean {
  return (
    !movement.deleted_at &&
    movement.product_id != null &&
    String(movement.movement_type).toLowerCase() === 'in' &&
    (!business_id || !movement.business_id || Number(movement.business_id) === Number(business_id)) &&
    (!branch_id || (movement.branch_id != null && isOfBranch(movement, branch_id)))
  )
}
