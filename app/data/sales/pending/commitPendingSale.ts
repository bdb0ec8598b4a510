import { readCents } from '../../../../common/money'
import { isServerId } from '../../../../common/records/ids'
import { Refusal } from '../../../../common/refusal'
import { shouldHoldSaleSync } from '../../../../common/sale/lineKinds'
import type { SalePayload, SalePayloadItem } from '../../../../common/sale/records'
import { plainText } from '../../../../common/text/cleanText'
import { getCurrentUserContext } from '../../../auth/scope'
import { IDB_NAMES } from '../../../foundation/slot'
import { serverIdOf } from '../../../storage/database/records'
import { areRecordsComing } from '../../../storage/live/useRecordsComing'
import { findGivenId } from '../../../storage/outbox/outbox'
import type { Product } from '../../products/product'
import { getCachedProducts } from '../../products/productCache'
import { findProductRow } from '../../products/productLookups'
import { entitiesOf } from '../../records/createRecord'
import { awaitServerRecords } from '../../registers/arrival'
import { isSameScope, type PosScope } from '../../tillScope'
import { type CreatedSale, createSale } from '../createSale'
import { type UpdatedSale, updateSale } from '../updateSale'
import { changePendingSale, forgetPendingSale, type PendingSale } from './records'

export type CommittedSale = CreatedSale | UpdatedSale

/**
 * Makes a sale of a paid bill. Called again for the same bill it books nothing twice. Null while the sale still waits
 * for the ids of its products. A refusal is noted for the staff, anything else may pass by itself: both are thrown.
 */
export async function commitPendingSale(
  pending: PendingSale,
  isSecondTry = false,
): Promise<CommittedSale | null> {
  const { commit_id, sale_id, kind, hold } = pending
  const isHere = await isScopeOfUser(pending.saleData._scope)
  const saleData = await withProductIds(pending.saleData, isHere)
  if (hold && shouldHoldSaleSync(saleData.items)) return null
  let sale: CommittedSale
  try {
    sale =
      kind === 'update'
        ? await updateSale(sale_id, saleData, { isPending: true })
        : // Of another branch the device may have forgotten everything but this bill.
          await createSale(saleData, { isPending: true, mayLackGoods: isSecondTry || !isHere })
  } catch (error) {
    // In another branch much is not on this device. Whoever works there again gets it through, or decides.
    if (error instanceof Refusal && (await isScopeOfUser(saleData._scope))) {
      if (!isSecondTry && (await isStillArriving())) throw new Error(error.message, { cause: error })
      // Its goods may have arrived since, or another device has deleted them while they lay in the cart.
      if (!isSecondTry) return commitPendingSale(pending, true)
      await changePendingSale(commit_id, latest => ({ ...latest, refusal: error.message }))
    }
    throw error
  }
  const settle = sale._server_sync_held
    ? changePendingSale(commit_id, latest => ({ ...latest, hold: true, refusal: undefined }))
    : forgetPendingSale(commit_id, 'relaxed')
  // The sale is there. A record that stays, or comes back after a power cut, is committed once more, which changes nothing.
  await settle.catch(error => console.warn('[pending sale] The record stays for now:', error))
  return sale
}

export async function isScopeOfUser(scope: PosScope | null | undefined): Promise<boolean> {
  const { user_id: id, ...shop } = await getCurrentUserContext()
  return isSameScope({ id, ...shop }, scope)
}

/** Products that were made at this till get their ids from the server later than the sale is made. */
async function withProductIds(sale: SalePayload, isHere: boolean): Promise<SalePayload> {
  const items = sale.items ?? []
  if (!items.some(line => line._local_product_unresolved)) return sale
  return { ...sale, items: await Promise.all(items.map(line => withProductId(line, isHere))) }
}

async function withProductId(line: SalePayloadItem, isHere: boolean): Promise<SalePayloadItem> {
  if (!line._local_product_unresolved) return line
  const product = await findProductRow(line.source_product_id)
  if (!product && isHere && (await isStillArriving())) return line
  // Where he works, the goods are taken off the product here, which gets its number in a moment.
  const isAwaited = product && isHere
  const id =
    serverIdOf(product ?? {}) ||
    (!isAwaited && (await findGivenId(entitiesOf('products'), line.source_product_id))) ||
    (isHere && !product ? (await findAlike(line))?.server_id : null)
  if (isServerId(id)) return { ...line, product_id: id, _local_product_unresolved: false }
  // Deleted before the server knew it, the product never gets an id. What was sold keeps its name and price.
  return product ? line : { ...line, is_quick_item: true, _local_product_unresolved: false }
}

/** Once another business has used the device, its own products have to come back first. */
async function isStillArriving(): Promise<boolean> {
  const arrival = await awaitServerRecords()
  // A new device has the goods long before the bills of years.
  return arrival === 'arriving' || (arrival === 'cutOff' && (await areRecordsComing('goods')) !== false)
}

/** The product that took its place. Only where there is none under its own id: two may well share name and price. */
async function findAlike(line: SalePayloadItem): Promise<Product | undefined> {
  const isAlike = (product: Product) =>
    plainText(product.product_name) === plainText(line.product_name) &&
    plainText(product.variant_name) === plainText(line.variant_name) &&
    readCents(product.selling_price) === readCents(line.unit_price)
  return (await getCachedProducts()).find(isAlike)
}

/** One window at a time commits a sale. Without `wait` the answer is null when another one is at it. */
export function whileAlone<T>(commitId: string, work: () => Promise<T>, wait: boolean): Promise<T | null> {
  if (!navigator.locks) return work()
  const name = `pending-sale:${IDB_NAMES.offline}:${commitId}`
  return navigator.locks.request(name, { ifAvailable: !wait }, lock => (lock ? work() : null))
}
