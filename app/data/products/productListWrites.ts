import { Refusal } from '../../../common/refusal'
import { callServer } from '../../foundation/api'
import { embedPicture } from '../../foundation/pictures/shrinkPicture'
import { writeTogether } from '../../storage/database/writeTogether'
import { type Product, productIds } from './product'
import { storedPhotosOf } from './productImageUrls'
import { findProductRow } from './productLookups'
import { updateLocalProduct } from './productWrites'

// What is done to a product from the list, without its form.

/** A product that has gone meanwhile is no failure. */
export async function removeProduct(product: Product): Promise<void> {
  const [id] = productIds(product)
  if (!(await findProductRow(id))) return
  await updateLocalProduct(id, { deleted_at: new Date().toISOString(), is_active: false })
}

/** The server first: a switch that shows "published" means that shoppers see the product. */
export async function setShopfrontPublished(product: Product, published: boolean): Promise<void> {
  const [id] = productIds(product)
  const answer = await callServer(`/api/v1/shopfront-manage/products/${id}/publish?published=${published}`, {
    method: 'PATCH',
    fallback: 'Failed to update shopfront status',
  })
  if (!answer.ok) throw new Refusal(answer.message)
  // Not through the outbox: pushed after a second press, it would be in conflict with the device's own choice.
  await writeTogether(['products'], async tx => {
    const stored = await findProductRow(id, tx)
    if (stored) tx.put('products', { ...stored, shopfront_published: published })
  })
}

/**
 * The photo takes the place of `replaced`, else it becomes the main one. The others are those that are stored by then:
 * two quick photos, or one that came from another device, lose none.
 */
export async function saveProductPhoto(product: Product, file: Blob, replaced?: string): Promise<void> {
  const photo = await embedPicture(file)
  await updateLocalProduct(productIds(product)[0], stored => {
    const photos = storedPhotosOf(stored)
    const isThere = replaced !== undefined && photos.includes(replaced)
    const next = isThere ? photos.map(one => (one === replaced ? photo : one)) : [photo, ...photos]
    return { product_images: [...new Set(next)] }
  })
}
