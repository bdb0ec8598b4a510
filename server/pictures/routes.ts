import type { FastifyInstance, FastifyReply } from 'fastify'
import { z } from 'zod'
import { UPLOAD_ROUTES, type UploadKind } from '../../common/pictures/pictureKinds'
import { NO_PICTURE } from '../../common/pictures/pictureType'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import { createAssistants, PLAIN_BACKGROUND } from '../ai/assistant'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { askedPlace } from '../sync/reads'
import { storePicture } from './storePicture'

const uploadForm = z.object(
  { image: z.instanceof(Uint8Array, { error: NO_PICTURE }), remove_bg: z.string().optional() },
  { error: NO_PICTURE },
)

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
      const [picture] = /^[\w.-]+$/.test(folder + name)
        ? await database.query<{ type: string; bytes: Buffer }>(
            // A video has a route of its own, which sends it in pieces.
            `select type, bytes from pictures where name = $1 and folder = $2 and type like 'image/%'`,
            [name, folder],
          )
        : []
      if (!picture) throw new Refusal(404, 'There is no picture at this address.')
      return reply
        .type(picture.type)
        .header('cache-control', 'public, max-age=31536000, immutable')
        .header('access-control-allow-origin', '*')
        .send(picture.bytes)
    })
}
