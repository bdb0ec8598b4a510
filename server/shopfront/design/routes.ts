/*
 * Gives shop staff the routes of the design studio: the design record, saving and publishing, the
 * products and collections to design with, and the media. Each handler here first finds the
 * business through requireShopStaff, so no request names a business that goes unchecked.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import type { DesignCollections } from '../../../common/shop/design/collectionGroups'
import { isShopDesign, normalizeShopDesign } from '../../../common/shop/design/normalizeShopDesign'
import { requireFullRole } from '../../accounts/rights'
import type { Ground } from '../../http/ground'
import { listShopProducts, productsQuery, readShopCollections } from '../catalogue'
import { MANAGE_PATH, requireShopStaff } from '../shop'
import { readDesignRecord, saveDesign } from './designs'
import { designMediaRoutes } from './mediaRoutes'

const saveForm = z.object({
  design: z.unknown().refine(isShopDesign, 'This is not a shop design.'),
  action: z.enum(['draft', 'publish']),
  expected_revision: z.int32(),
})

/** Every member may look at the design, also while the shop is closed. Owners and admins change it. */
export async function shopDesignRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  const businessOf = async (request: FastifyRequest) => (await requireShopStaff(database, request)).businessId

  app.get(`${MANAGE_PATH}/design`, async request => readDesignRecord(database, await businessOf(request)))

  app.patch(`${MANAGE_PATH}/design`, { bodyLimit: 1024 * 1024 }, async request => {
    const { businessId, member } = await requireShopStaff(database, request)
    // Reading needs staff membership alone; this line is what limits saving to the full role.
    requireFullRole(member)
    const { design, action, expected_revision } = saveForm.parse(request.body)
    // The normalized design is what gets stored and compared with the draft. Normalizing must
    // therefore give the same result each time, or a save sent again would be taken for a
    // conflict.
    return saveDesign(database, businessId, normalizeShopDesign(design), {
      publishes: action === 'publish',
      expectedRevision: expected_revision,
    })
  })

  // Lists what shoppers would see, with their filters and page limits, and not the wider
  // 'available' set.
  app.get(`${MANAGE_PATH}/design/products`, async request =>
    listShopProducts(database, await businessOf(request), productsQuery.parse(request.query)),
  )

  app.get(`${MANAGE_PATH}/design/collections`, async (request): Promise<DesignCollections> => {
    const businessId = await businessOf(request)
    return {
      available: await readShopCollections(database, businessId, 'available'),
      visible: await readShopCollections(database, businessId, 'visible'),
    }
  })

  // The media routes check the role themselves, as nothing is inherited from the handlers above.
  await app.register(designMediaRoutes, ground)
}
