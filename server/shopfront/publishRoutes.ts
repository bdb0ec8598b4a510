/*
 * Switches one product's visibility in the online shop on or off. A request first passes the
 * session, membership and right checks, then its id and query are parsed and the product is loaded
 * for the asker. The flag is written last, so a request refused on the way changes nothing.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { NO_PHOTO_TO_PUBLISH } from '../../common/products/publishing'
import { requireSession } from '../accounts/gate'
import { requireMember, requireRight } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { changeProduct, requireProduct } from '../products/changeProduct'
import { askedPlace } from '../sync/reads'

const namedProduct = z.object({ id: z.string() })
const publishQuery = z.object({ published: z.stringbool() })

export async function shopPublishRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.patch('/api/v1/shopfront-manage/products/:id/publish', async request => {
    const { businessId } = askedPlace(request)
    const member = await requireMember(database, requireSession(request), businessId)
    requireRight(member, 'products', 'edit')
    const { id } = namedProduct.parse(request.params)
    const { published } = publishQuery.parse(request.query)
    const asker = { businessId, member }
    const product = await requireProduct(database, asker, id)
    // Hiding needs no photo. Flattening puts the list and the single url together, so an empty
    // list with a null url counts as no photo.
    if (published && ![product.product_images, product.image_url].flat().some(Boolean))
      throw new Refusal(422, NO_PHOTO_TO_PUBLISH)
    await changeProduct(database, asker, product.id, { shopfront_published: published })
    return { success: true, shopfront_published: published }
  })
}
