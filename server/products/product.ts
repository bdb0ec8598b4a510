import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { hasBranchAccess } from '../../common/staff/permissions'
import { requireSession } from '../accounts/gate'
import { findMember } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'

const productParams = z.object({ id: z.coerce.number().int().positive() })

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
    const isOpen = member && (!product?.branch_id || hasBranchAccess(member, product.branch_id))
    if (!product || product.deleted_at || !isOpen) throw new Refusal(404, 'Product not found')
    reply.header('cache-control', 'no-store')
    return Object.fromEntries(LABEL_FIELDS.map(field => [field, product[field] ?? null]))
  })
}
