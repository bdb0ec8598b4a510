/*
 * Registers the routes that send a shop's products to its Meta catalog and publish posts on
 * Facebook and Instagram. A handler first calls social.requireLink, which checks the asker's right
 * and opens the stored tokens, and then passes that link on to the catalog or post functions.
 * Marking a product needs the right to edit products; the other routes ask for a manager. Marks
 * are kept on the product itself: the catalog mark is written before the sync that reads it, a
 * post mark after the post was taken.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import {
  CHANNEL_MARKS,
  META_PATH,
  type MetaCatalogItems,
  type MetaCatalogSyncResult,
  NO_CATALOG_PHOTO,
  POST_TARGETS,
} from '../../common/social/answers'
import { Refusal } from '../http/refusal'
import { changeProduct, requireProduct } from '../products/changeProduct'
import { attachCatalog, listCatalogItems, photosOf, syncCatalog } from './catalog'
import { publish } from './posts'
import type { Social } from './social'

const namedProduct = z.object({ id: z.string() })
/**
 * stringbool reads the word, so "false" becomes false; a plain coercion would turn that text into
 * true.
 */
const markQuery = z.object({ published: z.stringbool(), image_url: z.string().max(2100).optional() })
/**
 * A missing or unreadable value counts as false instead of refusing the sync.
 */
const syncQuery = z.object({ full: z.stringbool().catch(false) })
const postForm = z.object({
  product_id: z.number().nullish(),
  caption: z.string().max(60_000, 'This text is too long for a post.').default(''),
  image_url: z.string().default(''),
  image_urls: z.array(z.string()).max(10, 'A post can have 10 photos at most.').default([]),
  targets: z.array(z.enum(POST_TARGETS)).min(1, 'Choose Facebook or Instagram.').default(['facebook']),
})

/** What goes out: products into the catalog, and posts. */
export function socialProductRoutes(app: FastifyInstance, social: Social): void {
  const { database } = social

  app.get(`${META_PATH}/catalog/items`, async (request): Promise<MetaCatalogItems> => {
    const link = await social.requireLink(request, 'manager')
    return { items: await listCatalogItems(link), whatsapp_catalog: await attachCatalog(link) }
  })

  app.post(`${META_PATH}/catalog/sync`, async (request): Promise<MetaCatalogSyncResult> => {
    const link = await social.requireLink(request, 'manager')
    const outcome = await syncCatalog(link, syncQuery.parse(request.query))
    return { ...outcome, whatsapp_catalog: await attachCatalog(link) }
  })

  app.patch(`${META_PATH}/products/:id/catalog-publish`, async request => {
    const link = await social.requireLink(request, 'productEditor')
    const product = await requireProduct(database, link, namedProduct.parse(request.params).id)
    const { published, image_url } = markQuery.parse(request.query)
    // Taking a product out needs no photo. The check comes before the change, so a refused product
    // keeps the mark it had.
    if (published && photosOf(product, link).length === 0) throw new Refusal(422, NO_CATALOG_PHOTO)
    // The mark stays even when the sync below fails; the answer then carries both the mark and the
    // reason.
    await changeProduct(database, link, product.id, { meta_catalog_published: published })
    const sync = await syncCatalog(link, { full: true, productId: product.id, photo: image_url })
    return { meta_catalog_published: published, sync }
  })

  app.post(`${META_PATH}/publish`, async request => {
    const link = await social.requireLink(request, 'manager')
    const { product_id, caption, image_url, image_urls, targets } = postForm.parse(request.body)
    // An unknown product must stop the request here, because a post cannot be taken back by a
    // later refusal.
    if (product_id) await requireProduct(database, link, product_id)
    // The list wins over the single photo. With neither, publish gets a list holding one empty
    // string, not an empty list.
    const photos = image_urls.length > 0 ? image_urls : [image_url]
    const result = await publish(link, targets, { caption, photos })
    // If Facebook takes the post and Instagram refuses it, one pair remains and the Instagram mark
    // is left as it was.
    const marks = targets.filter(target => result[target]?.ok).map(target => [CHANNEL_MARKS[target], true])
    if (product_id && marks.length > 0)
      // The post stands: told as a failure, it would be made again.
      await changeProduct(database, link, product_id, Object.fromEntries(marks)).catch(error =>
        console.error('A posted product could not be marked', error),
      )
    return result
  })
}
