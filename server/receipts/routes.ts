import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { AboutServer } from '../../common/receipt/aboutServer'
import { requireSession } from '../accounts/gate'
import { requireFullRole, requireMember } from '../accounts/rights'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { type RecordRow, toRecord } from '../records/read'
import { writeRecords } from '../records/write'
import { askedPlace } from '../sync/reads'

const PATH = '/api/v1/receipt-settings'

/** A file of a megabyte has a third of it. */
const MOST_LETTERS_OF_A_LOGO = 4_000_000

/** Pages show the logos on every device and under each bill's link, so nothing but a picture may stand there. */
const picture = z
  .string()
  .max(MOST_LETTERS_OF_A_LOGO, 'This logo is too large. Please choose a smaller picture.')
  .regex(/^(data:image\/[\w.+-]+;base64,[\w+/=]*|)$/, 'Please choose a picture for the logo.')
  .nullish()

/** Everybody who opens a bill's page has it read. The dots of the largest logo take 120,000. */
const MOST_BESIDE_LOGOS = 200_000

const templateForm = z
  .looseObject({ logo_preview: picture, logo_original_dataurl: picture })
  .refine(
    ({ logo_preview, logo_original_dataurl, ...others }) =>
      JSON.stringify(others).length <= MOST_BESIDE_LOGOS,
    'This receipt template is too large.',
  )

export async function findTemplate(queries: Queries, businessId: number) {
  const [row] = await queries.query<RecordRow>(
    'select * from business_receipt_settings where business_id = $1 and deleted_at is null order by id limit 1',
    [businessId],
  )
  return row && toRecord<'business_receipt_settings'>(row)
}

/** The receipt template of a business, and what its tills have to know of this server to print by it. */
export async function receiptRoutes(app: FastifyInstance, { config, database }: Ground): Promise<void> {
  app.get(PATH, async request => {
    const template = await findTemplate(database, askedPlace(request).businessId)
    const about: AboutServer = {
      public_url: config.publicUrl,
      network_printers: config.printerNetwork,
    }
    return { settings: template?.settings ?? {}, ...about }
  })

  app.put(PATH, async request => {
    const { businessId: business_id } = askedPlace(request)
    const settings = templateForm.parse(request.body)
    await writeRecords(database, business_id, async records => {
      requireFullRole(await requireMember(records, requireSession(request), business_id))
      const stored = await findTemplate(records, business_id)
      if (stored) await records.update('business_receipt_settings', stored, { settings })
      else await records.create('business_receipt_settings', { business_id, settings })
    })
    return { success: true, settings }
  })
}
