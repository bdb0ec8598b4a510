/*
 * Lets a business upload, remove, trim and reorder what its displays play, and sends the files
 * out. Each change runs inside one wrapper that locks the business's settings row, does the work
 * and announces it in the same transaction, which makes the displays' sockets send fresh settings.
 * Files leave by two ways: by id for a paired display, or by file name alone.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { DISPLAY_PATH, LONGEST_CLIP_SECONDS, mostBytesOf, tooLarge } from '../../common/display/media'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { streamedUpload, uploadedFile } from '../http/streamedUpload'
import { NO_MEDIA, sendMedia, storeMedia } from './mediaFiles'
import { tellDisplays } from './notices'
import { FILES_PATH } from './settings'
import { askingBusiness, requireDisplay } from './tokens'

const MEDIA = `${DISPLAY_PATH}/media`
const OPEN = { config: { public: true } }
const GONE = 'This photo or video has been removed.'
/**
 * Whoever uses this passes the business first and the id second, with further values from $3 on.
 * An id of another business then matches no row.
 */
const OWN = 'business_id = $1 and id = $2'

const withId = z.object({ id: z.coerce.number().int().catch(0) })
const withName = z.object({ name: z.string() })
const uploadForm = z.object({ role: z.enum(['side', 'item', 'sale']).catch('side') })
/**
 * Anything but a number counts as 0, and the rest is drawn into the range: -3 becomes 0, and a
 * value past the longest clip becomes that length.
 */
const seconds = z
  .number()
  .catch(0)
  .transform(value => Math.min(Math.max(value, 0), LONGEST_CLIP_SECONDS))
const rangeForm = z.object({ playStart: seconds, playEnd: seconds })
const moveForm = z.object({ direction: z.enum(['up', 'down']) })

const idOf = (request: FastifyRequest) => withId.parse(request.params).id

/** The photos and videos that the displays of a business play. */
export async function mediaRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  /** One change of a business's list at a time, which its displays then hear of. */
  async function changeMedia(
    request: FastifyRequest,
    work: (tx: Queries, businessId: number) => Promise<unknown>,
  ) {
    const businessId = askingBusiness(request)
    // The upsert changes nothing in an existing row but locks it until the commit, which "do
    // nothing" would not. A second change of the same business waits there, so the count in
    // storeMedia and the swap of two places work on a settled list. Postgres delivers the notice
    // only at the commit, so displays never read the list too early, and a refused change is not
    // announced.
    await database.transaction(async tx => {
      await tx.query(
        'insert into display_settings values ($1) on conflict (business_id) do update set business_id = $1',
        [businessId],
      )
      await work(tx, businessId)
      await tellDisplays(tx, { type: 'settings', businessId })
    })
    return { success: true }
  }

  const upload = streamedUpload({
    mostBytes: mostBytesOf('video'),
    tooLarge: tooLarge('video'),
    allow: async request => askingBusiness(request),
  })
  app.post(MEDIA, upload, async request => {
    const file = uploadedFile(request)
    if (!file) throw new Refusal(415, NO_MEDIA)
    const { role } = uploadForm.parse(request.body)
    return changeMedia(request, (tx, businessId) => storeMedia(tx, businessId, role, file))
  })

  // An id that matches nothing is no error here, so repeating a removal gets the same answer.
  app.delete(`${MEDIA}/:id`, request =>
    changeMedia(request, (tx, businessId) =>
      tx.query(`delete from display_media where ${OWN}`, [businessId, idOf(request)]),
    ),
  )

  app.patch(`${MEDIA}/:id`, request =>
    changeMedia(request, async (tx, businessId) => {
      const { playStart, playEnd } = rangeForm.parse(request.body)
      const changed = await tx.query(
        `update display_media set play_start = $3, play_end = $4 where ${OWN} returning id`,
        [businessId, idOf(request), playStart, playEnd],
      )
      // No returned row means that the id is gone or belongs to another business.
      if (changed.length === 0) throw new Refusal(404, GONE)
    }),
  )

  // Past the nearest one of the same list, or the arrow would seem to do nothing.
  app.post(`${MEDIA}/:id/move`, request =>
    changeMedia(request, async (tx, businessId) => {
      const { direction } = moveForm.parse(request.body)
      // Numbering runs across all roles, so one role's list may have gaps such as 2 and 5. For an
      // unknown id the inner select gives null, which equals no role, and the list comes back
      // empty.
      const list = await tx.query<{ id: number; sort: number }>(
        `select id, sort from display_media
          where business_id = $1 and role = (select role from display_media where ${OWN}) order by sort`,
        [businessId, idOf(request)],
      )
      const place = list.findIndex(({ id }) => id === idOf(request))
      const [moved, passed] = [list[place], list[place + (direction === 'up' ? -1 : 1)]]
      if (!moved) throw new Refusal(404, GONE)
      // The first one moved up, or the last one moved down, has no neighbour. It stays where it is
      // and the answer is still a success.
      if (!passed) return
      // Taking each from the sum swaps the two in one statement: with 2 and 5 the sum is 7, so 2
      // becomes 5 and 5 becomes 2.
      await tx.query('update display_media set sort = $3 - sort where id in ($1, $2)', [
        moved.id,
        passed.id,
        moved.sort + passed.sort,
      ])
    }),
  )

  app.get(`${MEDIA}/:id/file`, OPEN, async (request, reply) => {
    const { businessId } = await requireDisplay(database, request)
    return sendMedia(database, reply, OWN, [businessId, idOf(request)])
  })

  // Without a session: a <video> sends no token.
  app.get(`${FILES_PATH}:name`, OPEN, (request, reply) =>
    sendMedia(database, reply, 'file_name = $1', [withName.parse(request.params).name]),
  )
}
