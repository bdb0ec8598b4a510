import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { UPLOAD_ROUTES, type UploadKind } from '../../common/pictures/pictureKinds'
import { NO_PICTURE } from '../../common/pictures/pictureType'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import { createAssistants, PLAIN_BACKGROUND } from '../ai/assistant'
import { networkOf, requireAsker } from '../http/addressLimit'
import { PIECE_BYTES, sendByteRange } from '../http/byteRange'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { turns, turnsOfEach } from '../http/turns'
import { askedPlace } from '../sync/reads'
import { storePicture } from './storePicture'

const uploadForm = z.object(
  { image: z.instanceof(Uint8Array, { error: NO_PICTURE }), remove_bg: z.string().optional() },
  { error: NO_PICTURE },
)

/** However many are asked for, sales find the database free. */
const takeTurn = turns(3)
const takeTurnInNetwork = turnsOfEach(3)
const inTurnOf = <Result>({ ip }: FastifyRequest, work: () => Promise<Result>) =>
  takeTurnInNetwork(networkOf(ip), () => takeTurn(work))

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
      const { businessId } = askedPlace(request)
      await requireMember(database, requireSession(request), businessId)
      const { image, remove_bg } = uploadForm.parse(request.body)
      const picture = remove_bg ? await withoutBackground(reply, image) : image
      return storePicture(database, businessId, kind as UploadKind, picture) // a key of that table
    })

  // Without a session: an <img> sends no token, and shoppers have none.
  for (const root of ['/pos/upload', '/upload'])
    app.get(`${root}/:folder/:name`, { config: { public: true } }, async (request, reply) => {
      const { folder, name } = pictureName.parse(request.params)
      if (!/^[\w.-]+$/.test(folder + name)) throw new Refusal(404, NOT_THERE)
      const read = (start: number, length: number) =>
        inTurnOf(request, async () => {
          requireAsker(request)
          const [picture] = await database.query<{ type: string; size: number; bytes: Buffer }>(
            // A video has a route of its own.
            `select type, octet_length(bytes) as size, substring(bytes from $3::integer for $4::integer) as bytes
               from pictures where name = $1 and folder = $2 and type like 'image/%'`,
            [name, folder, start + 1, length],
          )
          if (!picture) throw new Refusal(404, NOT_THERE)
          return picture
        })
      // Most are not longer.
      const picture = await read(0, PIECE_BYTES)
      reply
        .type(picture.type)
        .header('cache-control', 'public, max-age=31536000, immutable')
        .header('access-control-allow-origin', '*')
      if (picture.size <= PIECE_BYTES) return reply.send(picture.bytes)
      return sendByteRange(reply, {
        size: picture.size,
        read: async (start, length) => (await read(start, length)).bytes,
      })
    })
}
