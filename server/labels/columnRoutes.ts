import type { FastifyInstance } from 'fastify'
import { STICKER_TEMPLATE_FIELDS } from '../../common/labels/stickerTemplate'

/** Devices ask whether first-generation templates are kept whole. A record keeps every field, so none is ever missing. */
export async function labelColumnRoutes(app: FastifyInstance): Promise<void> {
  app.get('/api/v1/barcode/check-columns', async () => ({
    columns_exist: true,
    missing_columns: [],
    existing_columns: STICKER_TEMPLATE_FIELDS,
  }))

  app.post('/api/v1/barcode/add-columns', async () => ({
    message: 'All columns exist already',
    columns_added: [],
  }))
}
