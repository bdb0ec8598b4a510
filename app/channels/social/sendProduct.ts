import { formatAmount } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { CHANNEL_MARKS, type Channel, isOnChannel } from '../../../common/social/answers'
import { readNumber } from '../../../common/text/numbers'
import type { Product } from '../../data/products/product'
import { storedPhotosOf } from '../../data/products/productImageUrls'
import { updateLocalProduct } from '../../data/products/productWrites'
import { askServer, publishToFacebookInstagram, setMetaCatalogPublished } from './metaService'
import { requireServerId } from './requireServerId'

export const titleOf = (product: Product) =>
  [product.product_name, product.variant_name].filter(Boolean).join(' · ') || 'Product'

export const formatPostPrice = (price: unknown) =>
  readNumber(price) === null ? '' : `Rs. ${formatAmount(price)}`

export const stockOf = (product: Product) => Math.max(readNumber(product.stock) ?? 0, 0)

/** The server takes the provider and its key from the branch's settings. */
export async function writeDescription(product: Product, current_description: string): Promise<string> {
  const { description } = await askServer<{ description?: string }>('/api/v1/ai/product-description', {
    body: {
      product_name: product.product_name || 'Product',
      variant_name: product.variant_name ?? '',
      item_code: product.item_code ?? '',
      brand: product.brand ?? '',
      notes: product.notes ?? '',
      price: formatPostPrice(product.selling_price),
      stock: String(stockOf(product)),
      current_description,
    },
  })
  if (!description) throw new Refusal('The AI did not return a description')
  return description
}

/** Throws the catalog's reason when it refuses, and takes back the mark that the server has set all the same. */
export async function addToCatalog(product: Product, photo?: string): Promise<void> {
  const id = requireServerId(product)
  const refusal = await setMetaCatalogPublished(id, true, product.business_id, photo)
  if (!refusal) return
  if (!isOnChannel(product, 'whatsapp')) await setMetaCatalogPublished(id, false, product.business_id)
  throw new Refusal(refusal)
}

interface Sending {
  description: string
  /** Stored addresses of the photos that are new to the product. */
  uploads: string[]
  /** Public addresses of the chosen photos. */
  photos: string[]
}

/** Throws the channel's reason when it refuses; the product then does not count as sent. */
export async function sendProduct(
  product: Product,
  channel: Channel,
  { description, uploads, photos }: Sending,
) {
  const id = requireServerId(product)
  const { business_id } = product
  const fieldsFor = (stored: Product) => ({
    description,
    ...(uploads.length > 0 && { product_images: [...new Set([...storedPhotosOf(stored), ...uploads])] }),
  })
  const fallback = 'Could not save the product'
  await askServer(`/api/v1/products/${id}`, { method: 'PUT', body: fieldsFor(product), fallback })

  if (channel === 'whatsapp') await addToCatalog(product, photos[0])
  else {
    const caption = [titleOf(product), formatPostPrice(product.selling_price), description]
      .filter(Boolean)
      .join('\n\n')
    const post = { business_id, product_id: id, caption, image_urls: photos, targets: [channel] }
    const outcome = (await publishToFacebookInstagram(post))[channel]
    if (!outcome?.ok) throw new Refusal(outcome?.error)
  }
  // It has gone out, and the server's copy will come in any case.
  await updateLocalProduct(id, stored => ({ ...fieldsFor(stored), [CHANNEL_MARKS[channel]]: true })).catch(
    error => console.warn('A sent product could not be marked', error),
  )
}
