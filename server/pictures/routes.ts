/*
 * Takes in uploaded pictures from members of a business and shows stored ones to anybody. An
 * upload passes the session and membership checks, may have its background removed, and ends in
 * `storePicture`. A read fetches the first piece from the database, which is enough for a small
 * picture, and hands larger ones to `sendByteRange`, which fetches further pieces through the same
 * query.
 */
import type { FastifyInstance, FastifyReply } from 'fastify'
import { z } from 'zod'
import { UPLOAD_ROUTES, type UploadKind } from '../../common/pictures/pictureKinds'
import { NO_PICTURE } from '../../common/pictures/pictureType'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import { createAssistants, PLAIN_BACKGROUND } from '../ai/assistant'
import { PIECE_BYTES, readPiece, sendByteRange } from '../http/byteRange'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { askedPlace } from '../sync/reads'
import { storePicture } from './storePicture'

/**
 * A missing image, one that is not bytes and a body that is no form are answered with the same
 * sentence.
 */
const uploadForm = z.object(
  { image: z.instanceof(Uint8Array, { error: NO_PICTURE }), remove_bg: z.string().optional() },
  { error: NO_PICTURE },
)

const NOT_THERE = 'There is no picture at this address.'

const pictureName = z.object({ folder: z.string(), name: z.string() })

export async function pictureRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  const assistantFor = createAssistants(app, ground)

  async function withoutBackground(reply: FastifyReply, photo: Uint8Array): Promise<Uint8Array> {
    const { painters, paint } = await assistantFor(reply)
    return (await paint(painters[0] ?? 'gemini', PLAIN_BACKGROUND, photo)).bytes
  }

  // Every member may send one. Nobody sees it until a record names it, and that record asks for its own right.
  for (const [kind, path] of Object.entries(UPLOAD_ROUTES))
    app.post(path, async (request, reply) => {
      // Membership is settled before the form is parsed, so a stranger cannot set the painter to
      // work.
      const { businessId } = askedPlace(request)
      await requireMember(database, requireSession(request), businessId)
      const { image, remove_bg } = uploadForm.parse(request.body)
      // What the painter returns goes through the same size and type checks in `storePicture` as
      // an untouched photo.
      const picture = remove_bg ? await withoutBackground(reply, image) : image
      return storePicture(database, businessId, kind as UploadKind, picture) // a key of that table
    })

  // Without a session: an <img> sends no token, and shoppers have none.
  for (const root of ['/pos/upload', '/upload'])
    app.get(`${root}/:folder/:name`, { config: { public: true } }, async (request, reply) => {
      const { folder, name } = pictureName.parse(request.params)
      // One test covers both parts, as a bad character in either spoils the joined text.
      // PostgreSQL text cannot hold a NUL, so such a name would otherwise end in a database error.
      if (!/^[\w.-]+$/.test(folder + name)) throw new Refusal(404, NOT_THERE)
      // SQL counts bytes from 1, hence `start + 1`: a start of 0 and a length of 10 give bytes 1
      // to 10. `size` is that of the whole picture, however short the piece.
      async function read(start: number, length: number) {
        const [picture] = await database.query<{ type: string; size: number; bytes: Buffer }>(
          // A video has a route of its own.
          `select type, octet_length(bytes) as size, substring(bytes from $3::integer for $4::integer) as bytes
             from pictures where name = $1 and folder = $2 and type like 'image/%'`,
          [name, folder, start + 1, length],
        )
        if (!picture) throw new Refusal(404, NOT_THERE)
        return picture
      }
      // Most are not longer.
      const picture = await readPiece(request, () => read(0, PIECE_BYTES))
      // Browsers may keep it for a year without asking again, because `storeUpload` never puts
      // other bytes under an existing name.
      reply
        .type(picture.type)
        .header('cache-control', 'public, max-age=31536000, immutable')
        .header('access-control-allow-origin', '*')
      // The first piece already holds the whole picture.
      if (picture.size <= PIECE_BYTES) return reply.send(picture.bytes)
      return sendByteRange(reply, {
        size: picture.size,
        read: async (start, length) => (await read(start, length)).bytes,
      })
    })
}
