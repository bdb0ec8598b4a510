/*
 * Reads and saves the voucher print design of a business, held as one row per business. Both
 * routes first get the business id from the check of rights. A saved design passes the form, then
 * the shared cleaning, then an insert that replaces an earlier row. Reading and saving build their
 * answers with the same function, so a device gets the same shape from both.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import {
  cleanPrintSettings,
  isEmbeddedPicture,
  toServerPrintSettings,
} from '../../common/vouchers/printSettings'
import type { Ground } from '../http/ground'
import { requireVoucherRight, VOUCHERS } from './access'

const PATH = `${VOUCHERS}/print-settings`
/**
 * The answer while no row exists. The null `updated_at` tells it apart from a saved design.
 */
const NEVER_SAVED = {
  by_amount: {},
  elements: [],
  logo: '',
  background: '',
  footer: '',
  style: null,
  updated_at: null,
}

const picture = z
  .string()
  .refine(text => !text || isEmbeddedPicture(text), 'Please choose a PNG, JPEG, WebP or GIF picture.')
  .default('')

/**
 * Checks the outer shape; the contents of `by_amount`, `elements` and `style` are left to
 * `cleanPrintSettings`. Fields may be missing, but a save replaces the whole design, so a footer
 * that is left out is not kept from the earlier one.
 */
const designForm = z.object({
  by_amount: z.record(z.string(), z.unknown()).default({}),
  elements: z.array(z.unknown()).max(100).default([]),
  logo: picture,
  background: picture,
  footer: z.string().default(''),
  style: z.record(z.string(), z.unknown()).nullish(),
})

interface Row {
  settings: object
  updated_at: unknown
}

/**
 * `updated_at` is spread last, so the column wins over a key of that name in the settings.
 */
const toAnswer = (row?: Row) => (row ? { ...row.settings, updated_at: row.updated_at } : NEVER_SAVED)

/** The one design that all devices of a business print vouchers by. */
export async function voucherPrintSettingsRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get(PATH, async request => {
    const [row] = await database.query<Row>('select * from voucher_print_settings where business_id = $1', [
      await requireVoucherRight(database, request, 'view'),
    ])
    return toAnswer(row)
  })

  // Room for both pictures in one body: 4 MiB of base64 hold about 3 MiB of picture data, as 3
  // bytes take 4 characters.
  app.put(PATH, { bodyLimit: 4 * 1024 * 1024 }, async request => {
    const businessId = await requireVoucherRight(database, request, 'view')
    const given = designForm.parse(request.body)
    // The form says `by_amount` and the cleaning expects `byAmount`, hence the extra key.
    const settings = toServerPrintSettings(cleanPrintSettings({ ...given, byAmount: given.by_amount }))
    // `excluded` is the row that the insert would have added, so `updated_at` takes the column's
    // default again at each save. `returning *` gives the row in both cases.
    const [row] = await database.query<Row>(
      `insert into voucher_print_settings (business_id, settings) values ($1, $2)
       on conflict (business_id) do update set settings = excluded.settings, updated_at = excluded.updated_at returning *`,
      [businessId, JSON.stringify(settings)],
    )
    return toAnswer(row)
  })
}
