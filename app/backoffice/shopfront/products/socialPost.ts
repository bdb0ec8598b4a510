/*
 * Builds the caption for a product post and sends the post to the chosen targets. Facebook and
 * Instagram go out together in one call and the catalog in another, so one can fail while the
 * other succeeds. Preconditions are checked before the first call and throw; failures after that
 * are collected by target and returned, which lets PostDialog retry only those.
 */
import { formatAmount } from '../../../../common/money'
import { Refusal } from '../../../../common/refusal'
import { publishToFacebookInstagram } from '../../../channels/social/metaService'
import { requireServerId } from '../../../channels/social/requireServerId'
import { addToCatalog } from '../../../channels/social/sendProduct'
import type { Product } from '../../../data/products/product'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { updateLocalProduct } from '../../../data/products/productWrites'

export const POST_TARGETS = { facebook: 'Facebook Page', instagram: 'Instagram', catalog: 'WhatsApp Catalog' }
export type PostTarget = keyof typeof POST_TARGETS

export function buildSocialCaption(product: Product, storeUrl?: string | null): string {
  // A missing or unreadable price becomes 0, and the price line is then left out.
  const price = Number(product.selling_price) || 0
  // Spreading splits the text by code points, so the cut cannot halve an emoji as slicing the
  // string could. A text of 300 stays whole; one of 301 becomes its first 300 and an ellipsis.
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

/** Gives the targets that the post did not reach, each with its reason: only those may be tried again. */
export async function postProductToSocial(
  product: Product,
  business_id: number,
  caption: string,
  targets: readonly PostTarget[],
): Promise<Map<PostTarget, string>> {
  const feeds = targets.filter(target => target !== 'catalog')
  // An uploaded photo is a path: the server knows under which address the outside reaches it.
  const image_urls = getProductImageUrls(product).slice(0, 1)
  // The photo is required for the two feeds only; a post to the catalog alone passes without one.
  // This and the id check come before any sending, so a refusal means that nothing has gone out.
  if (feeds.length > 0 && image_urls.length === 0)
    throw new Refusal('Product needs at least one image to post to Facebook/Instagram')
  const product_id = requireServerId(product)

  const failed = new Map<PostTarget, string>()
  if (feeds.length > 0) {
    const post = { business_id, product_id, caption, image_urls, targets: feeds }
    // A rejected call is turned into a value instead of thrown, so the catalog below still gets
    // its turn and both feeds get the error's message as their reason.
    const outcomes = await publishToFacebookInstagram(post).catch((error: Error) => error)
    for (const target of feeds) {
      // A target the answer does not mention counts as failed, since only an explicit `ok` counts
      // as reached.
      const outcome = outcomes instanceof Error ? { ok: false, error: outcomes.message } : outcomes[target]
      if (!outcome?.ok) failed.set(target, outcome?.error || 'Post failed')
    }
  }
  if (targets.includes('catalog')) {
    // The local mark is written only after the catalog has taken the product; ShopProductRow reads
    // it to show "Shared" instead of "Share".
    await addToCatalog(product)
      .then(() => updateLocalProduct(product_id, { meta_catalog_published: true }))
      .catch((error: Error) => failed.set('catalog', error.message || 'Post failed'))
  }
  return failed
}
