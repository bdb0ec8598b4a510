/*
 * Stores the photos and videos of a shop design and serves them to everyone. An upload is streamed
 * to a file, typed by its bytes and saved in the database under the folder 'shopfront'; the url it
 * returns leads to the second route, which reads only the requested piece.
 */
import { readFile } from 'node:fs/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { uploadPath } from '../../../common/pictures/pictureKinds'
import { pictureTypeOf } from '../../../common/pictures/pictureType'
import { videoTypeOf } from '../../../common/pictures/videoType'
import { MEDIA_TOO_LARGE, MOST_MEDIA_BYTES } from '../../../common/shop/design/design'
import { requireFullRole } from '../../accounts/rights'
import { sendByteRange } from '../../http/byteRange'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { streamedUpload, uploadedFile } from '../../http/streamedUpload'
import { storeUpload } from '../../pictures/storePicture'
import { MANAGE_PATH, requireShopStaff } from '../shop'

const NO_MEDIA = 'Choose a JPG, PNG or WebP photo, or an MP4 or WebM video.'
const PHOTO_ENDINGS = ['jpg', 'png', 'webp']
const namedFile = z.object({ name: z.string() })
const NAMED = `from pictures where name = $1 and folder = 'shopfront'`

/** The photos and videos of a design. */
export async function designMediaRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // Serves twice: as the permission check of the upload, and again for the business under which
  // the file is stored.
  async function designedBusiness(request: FastifyRequest): Promise<number> {
    const { businessId, member } = await requireShopStaff(database, request)
    requireFullRole(member)
    return businessId
  }

  // The kind is unknown until the bytes are read, so the stream is bounded by the video limit and
  // the photo limit follows in the handler.
  const upload = streamedUpload({
    mostBytes: MOST_MEDIA_BYTES.video,
    tooLarge: MEDIA_TOO_LARGE,
    allow: designedBusiness,
  })
  app.post(`${MANAGE_PATH}/design/media`, upload, async request => {
    const file = uploadedFile(request)
    if (!file) throw new Refusal(422, NO_MEDIA)
    const bytes = await readFile(file.path)
    const photo = pictureTypeOf(bytes)
    // A picture of a kind other than these three is tried as a video and refused if it is none.
    const found = photo && PHOTO_ENDINGS.includes(photo.ending) ? photo : videoTypeOf(bytes)
    if (!found) throw new Refusal(415, NO_MEDIA)
    if (photo && bytes.length > MOST_MEDIA_BYTES.photo) throw new Refusal(413, MEDIA_TOO_LARGE)
    const { url } = await storeUpload(database, await designedBusiness(request), 'shopfront', bytes, found)
    return { url }
  })

  app.get(uploadPath('shopfront', ':name'), { config: { public: true } }, async (request, reply) => {
    const { name } = namedFile.parse(request.params)
    // Fetches the type and length without loading the bytes.
    const [file] = await database.query<{ type: string; size: number }>(
      `select type, octet_length(bytes) as size ${NAMED}`,
      [name],
    )
    if (!file) throw new Refusal(404, 'There is no picture at this address.')
    // Browsers may keep the answer for a year without asking again, so the bytes under a name must
    // not change.
    return sendByteRange(
      reply.type(file.type).header('cache-control', 'public, max-age=31536000, immutable'),
      {
        size: file.size,
        async read(start, length) {
          const sql = `select substring(bytes from $2::integer for $3::integer) as bytes ${NAMED}`
          // substring counts from 1 and ranges from 0: bytes=0-1 reads two bytes from position 1.
          const [piece] = await database.query<{ bytes: Buffer }>(sql, [name, start + 1, length])
          if (!piece) throw new Error('The file was deleted while it was being sent.')
          return piece.bytes
        },
      },
    )
  })
}
