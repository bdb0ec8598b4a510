import { formatAmount } from '../../../../common/money'
import { type Product, productIds } from '../../../data/products/product'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { updateLocalProduct } from '../../../data/products/productWrites'
import { callServer } from '../../../foundation/api'

export const POST_TARGETS = { facebook: 'Facebook Page', instagram: 'Instagram', catalog: 'WhatsApp Catalog' }
export type PostTarget = keyof typeof POST_TARGETS

export function buildSocialCaption(product: Product, storeUrl?: string | null): string {
  const price = Number(product.selling_price) || 0
  const letters = [...String(product.description ?? '').trim()]
  return [
    product.product_name,
    product.variant_name,
    price > 0 && `💰 Price: LKR ${formatAmount(price)}`,
    letters.length > 300 ? `${letters.slice(0, 300).join('')}…` : letters.join(''),
    storeUrl && `\n🛍️ Order: ${storeUrl}`,
  ]
    .filter(Boolean)
    .join('\n')
}

type Outcomes = Partial<Record<PostTarget, { ok?: boolean; error?: string }>>

/** Gives the targets that the post did not reach, each with its reason: only those may be tried again. */
export async function postProductToSocial(
  product: Product,
  businessId: number,
  caption: string,
  targets: readonly PostTarget[],
): Promise<Map<PostTarget, string>> {
  const failed = new Map<PostTarget, string>()
  const feeds = targets.filter(target => target !== 'catalog')
  const [photo] = getProductImageUrls(product)
  if (feeds.length > 0 && !photo) {
    return new Map(
      targets.map(target => [target, 'Product needs at least one image to post to Facebook/Instagram']),
    )
  }
  if (feeds.length > 0 && photo) {
    const body = {
      business_id: businessId,
      caption,
      image_url: new URL(photo, location.origin).href,
      targets: feeds,
    }
    const answer = await callServer<Outcomes>('/api/v1/meta/publish', {
      body,
      fallback: 'Post failed',
      timeoutInMs: 120_000,
    })
    for (const target of feeds) {
      const outcome = answer.ok ? answer.data[target] : { ok: false, error: answer.message }
      if (!outcome?.ok) failed.set(target, outcome?.error || 'Post failed')
    }
  }
  if (targets.includes('catalog')) {
    const path = `/api/v1/meta/products/${product.server_id ?? product.id}/catalog-publish?published=true&business_id=${businessId}`
    const answer = await callServer(path, { method: 'PATCH', fallback: 'Post failed' })
    if (answer.ok) await updateLocalProduct(productIds(product)[0], { meta_catalog_published: true })
    else failed.set('catalog', answer.message)
  }
  return failed
}
