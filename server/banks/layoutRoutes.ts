/*
 * Serves the routes that change cheque layouts, the default one of a bank or the personal one of
 * whoever asks. Each route turns its request into a small change of settings, picture or both, and
 * one function applies it in a transaction, drops the picture that was replaced and answers with
 * the bank as it now stands. Default routes check for the platform owner first.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { CHEQUE_FIELDS, CHEQUE_IMAGE_TOO_LARGE, MOST_CHEQUE_IMAGE_BYTES } from '../../common/cheques/layout'
import { PICTURE_FOLDERS } from '../../common/pictures/pictureKinds'
import { NO_PICTURE } from '../../common/pictures/pictureType'
import { requireSession } from '../accounts/gate'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { storePicture } from '../pictures/storePicture'
import { askedBank, requirePlatformOwner } from './banks'

/** The pictures of leaves belong to the platform or to a person. */
const NO_BUSINESS = 0

const [mm, flag] = [z.number(), z.boolean()]
const position = z.object({
  x: mm,
  y: mm,
  size: mm,
  ls: mm,
  visible: flag,
  text: z.string().max(200).optional(),
})
const cross = z.object({ enabled: flag, x_mm: mm, y_mm: mm, length_mm: mm, gap_mm: mm, line_width_mm: mm })

/** Stored as it is sent, without defaults: the device merges the layers. */
const settingsForm = z.object({
  cheque_settings: z
    .object({
      width_mm: mm,
      height_mm: mm,
      font_family: z.string().max(40),
      image_in_pdf: flag,
      words_chars_per_line: z.number(),
      print_offset_x_mm: mm,
      print_offset_y_mm: mm,
      year_20_preprinted: flag,
      cross: cross.partial(),
      fields: z.partialRecord(z.enum(CHEQUE_FIELDS), position),
    })
    .partial(),
})

const imageForm = z.object({ file: z.instanceof(Uint8Array, { error: NO_PICTURE }) }, { error: NO_PICTURE })

/** What is left out stays as it is. */
interface Change {
  /**
   * Replaces the stored object as a whole: sending only width_mm over a stored height_mm leaves
   * width_mm alone.
   */
  settings?: object
  /**
   * Bytes put a new picture, null removes the present one, and undefined leaves it.
   */
  image?: Uint8Array | null
}

/** The default layout of each bank, and every person's own. */
export async function chequeLayoutRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  function change(request: FastifyRequest, whose: 'default' | 'own', { settings, image }: Change) {
    return database.transaction(async tx => {
      // Read before the write, for the 404 on an unknown bank and for the old picture's address,
      // which is needed further down.
      const bank = await askedBank(tx, request)
      const url = image ? (await storePicture(tx, NO_BUSINESS, 'bank', image)).url : null
      // The third value tells a removed picture from an untouched one, since the url is null in
      // both cases.
      const values = [bank.id, settings ? JSON.stringify(settings) : null, image !== undefined, url]
      // Both statements call their target layout, so the same text serves the update and the
      // conflict branch of the insert.
      const set = `cheque_settings = coalesce($2, layout.cheque_settings),
                   cheque_image_url = case when $3 then $4 else layout.cheque_image_url end`
      if (whose === 'default') await tx.query(`update platform_banks layout set ${set} where id = $1`, values)
      else
        await tx.query(
          `insert into own_cheque_layouts as layout (person_id, bank_id, cheque_settings, cheque_image_url)
           values ($5, $1, coalesce($2::jsonb, '{}'), $4::text) on conflict (person_id, bank_id) do update set ${set}`,
          [...values, requireSession(request).person.id],
        )
      // Only a change that touches the picture may drop the old one, and only after the write:
      // until then the layout itself still names it, and forgetPicture would keep it.
      const before = whose === 'default' ? bank.cheque_image_url : bank.cheque_user_image_url
      if (before && image !== undefined) await forgetPicture(tx, before)
      return askedBank(tx, request)
    })
  }

  const settingsOf = (request: FastifyRequest) => ({
    settings: settingsForm.parse(request.body).cheque_settings,
  })
  function imageOf(request: FastifyRequest) {
    const { file } = imageForm.parse(request.body)
    if (file.length > MOST_CHEQUE_IMAGE_BYTES) throw new Refusal(413, CHEQUE_IMAGE_TOO_LARGE)
    return { image: file }
  }
  const ofDefault = (read: (request: FastifyRequest) => Change) => (request: FastifyRequest) => {
    // Comes before the body is read, so others get the 403 whatever they send.
    requirePlatformOwner(request)
    return change(request, 'default', read(request))
  }

  const bank = '/api/v1/banks/:id'
  app.put(`${bank}/settings`, ofDefault(settingsOf))
  app.post(`${bank}/upload-image`, ofDefault(imageOf))
  app.delete(
    `${bank}/image`,
    ofDefault(() => ({ image: null })),
  )

  app.put(`${bank}/user-settings`, request => change(request, 'own', settingsOf(request)))
  // An empty object is still a value for coalesce, so the settings are emptied rather than kept.
  // The row stays, but no longer counts as an override.
  app.delete(`${bank}/user-settings`, request => change(request, 'own', { settings: {}, image: null }))
  app.post(`${bank}/upload-user-image`, request => change(request, 'own', imageOf(request)))
  app.delete(`${bank}/user-image`, request => change(request, 'own', { image: null }))
}

/** A leaf shows an account number and loads without a session: once no layout names it, it is gone. */
async function forgetPicture(queries: Queries, url: string): Promise<void> {
  // Two layouts can name one address, so both tables are searched. The name of the picture is the
  // last part of its url.
  await queries.query(
    `delete from pictures where business_id = $1 and folder = $2 and name = $3
        and not exists (select 1 from platform_banks where cheque_image_url = $4)
        and not exists (select 1 from own_cheque_layouts where cheque_image_url = $4)`,
    [NO_BUSINESS, PICTURE_FOLDERS.bank, url.split('/').pop(), url],
  )
}
