/*
 * Publishes or hides one product of the online shop and records the change for comparison with
 * device pushes. Membership and the edit right are checked before the records are opened. Finding,
 * checking, writing and remembering then happen in one writeRecords callback, whose result is the
 * answer.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { NO_PHOTO_TO_PUBLISH } from '../../common/products/publishing'
import { isServerId } from '../../common/records/ids'
import { requireSession } from '../accounts/gate'
import { requireMember, requireRight } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'
import { writeRecords } from '../records/write'
import { rememberChange } from '../sync/push/fieldEdits'
import { requireBranch } from '../sync/push/work'
import { askedPlace } from '../sync/reads'

const namedProduct = z.object({ id: z.string() })
const publishQuery = z.object({ published: z.stringbool() })

export async function shopfrontRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.patch('/api/v1/shopfront-manage/products/:id/publish', async request => {
    const { businessId } = askedPlace(request)
    const member = await requireMember(database, requireSession(request), businessId)
    requireRight(member, 'products', 'edit')
    const { id } = namedProduct.parse(request.params)
    const { published } = publishQuery.parse(request.query)
    // Number(id) below relies on this check. A UUID made on a device, for instance, ends here with
    // 404.
    if (!isServerId(id)) throw new Refusal(404, 'This product is not saved on the server yet')

    return writeRecords(database, businessId, async records => {
      const record = await findRecord(records, 'products', businessId, Number(id))
      // A deleted product is answered like one that does not exist.
      if (!record || record.deleted_at) throw new Refusal(404, 'Product not found')
      // The right to edit products is not enough: the member is also held against the branch of
      // this record.
      requireBranch({ member }, record)
      // Runs before updateAll, so a refusal leaves the flag as it was.
      if (published && ![record.product_images, record.image_url].flat().some(Boolean))
        throw new Refusal(422, NO_PHOTO_TO_PUBLISH)
      await records.updateAll('products', [{ record, changes: { shopfront_published: published } }])
      // A device that pushes its older choice late must not publish again what was hidden here.
      await rememberChange(records, record, { key: 'publish', names: ['shopfront_published'], by: 'route' })
      return { success: true, shopfront_published: published }
    })
  })
}
