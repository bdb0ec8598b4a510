/*
 * Reads one product for a label and changes its description and photos. Reading hides whatever the
 * asker may not see behind one 404 and copies only the listed label fields. Changing goes through
 * membership, the edit right, the product's branch and the pictures, in that order, before
 * changeProduct writes.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { hasBranchAccess } from '../../common/staff/permissions'
import { requireSession } from '../accounts/gate'
import { findMember, requireMember, requireRight } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { keptProductPictures } from '../pictures/productPictures'
import { findRecord } from '../records/read'
import { askedPlace } from '../sync/reads'
import { changeProduct, requireProduct } from './changeProduct'

/**
 * The id comes from the path as text: '12' becomes 12, while '0', '1.5' and 'abc' fail.
 */
const productParams = z.object({ id: z.coerce.number().int().positive() })
const presentationForm = z.object({
  description: z.string().max(10_000, 'This description is too long.'),
  product_images: z.array(z.string()).max(100, 'This product has too many photos.').optional(),
})

/** What a label prints and what says whether it is due; costs are not among it. */
const LABEL_FIELDS = [
  ...['id', 'item_code', 'barcode', 'product_name', 'variant_name', 'brand', 'manufacturer'],
  ...['selling_price', 'display_price', 'expiry_date', 'manufacture_date', 'warranty'],
  ...['barcode_sticker_status', 'barcode_sticker_count', 'barcode_sticker_batch', 'barcode_last_print_count'],
]

export async function productRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  /** For a label whose item code has not reached the device yet. Every member prints labels. */
  app.get('/api/v1/products/:id', async (request, reply) => {
    const session = requireSession(request)
    const { id } = productParams.parse(request.params)
    const { businessId } = session
    const member = businessId ? await findMember(database, session, businessId) : null
    const product = businessId && member ? await findRecord(database, 'products', businessId, id) : undefined
    // A product without a branch is open to every member of the business; otherwise the member
    // needs access to its branch.
    const isOpen = member && (!product?.branch_id || hasBranchAccess(member, product.branch_id))
    if (!product || product.deleted_at || !isOpen) throw new Refusal(404, 'Product not found')
    reply.header('cache-control', 'no-store')
    // A field that the product lacks is sent as null, so the answer has the same keys for each
    // product.
    return Object.fromEntries(LABEL_FIELDS.map(field => [field, product[field] ?? null]))
  })

  /** Text and photos only, which a social channel is about to show. All else comes by push. */
  app.put('/api/v1/products/:id', async request => {
    const { businessId } = askedPlace(request)
    // No branch is passed here, since it is known only from the product; requireProduct checks it
    // below.
    const asker = { businessId, member: await requireMember(database, requireSession(request), businessId) }
    requireRight(asker.member, 'products', 'edit')
    const { id } = await requireProduct(database, asker, productParams.parse(request.params).id)
    const changes = presentationForm.parse(request.body)
    // Without photos in the request nothing is assigned, so the key stays absent and changeProduct
    // does not note product_images as changed. An empty list is still assigned and so reaches the
    // write.
    changes.product_images &&= await keptProductPictures(database, businessId, changes.product_images)
    await changeProduct(database, asker, id, changes)
    return { success: true }
  })
}
