/*
 * Keeps one video for each help topic, bytes included, in the table help_guides. The list and the
 * changes go by topic, while the videos are read by name under the upload folder. Uploads and
 * deletions pass onRequest first. Each upload gets a new random name, so an address never changes
 * its content, and that is why browsers may keep a video for a year.
 */
import { randomBytes } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { HELP_GUIDES_PATH, HELP_TOPIC_IDS, type HelpGuide, MOST_VIDEO_BYTES } from '../../common/help/guides'
import { requireSession } from '../accounts/gate'
import { sendByteRange } from '../http/byteRange'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { videoTypeOf } from './video'

const FOLDER = '/upload/help-guides/'
const NO_VIDEO = 'This file is no video. Please choose an MP4, WebM, MOV or M4V file.'
/**
 * Shared by the list and the upload, so that both answer in the same shape. The table holds the
 * bare name, and the query puts the folder before it.
 */
const GUIDE = `topic_id, title, '${FOLDER}' || name as url`

const topicAddress = z.object({ topic: z.enum(HELP_TOPIC_IDS, { error: 'There is no such help topic.' }) })
const videoAddress = z.object({ name: z.string() })
const uploadForm = z.object(
  { video: z.instanceof(Buffer, { error: NO_VIDEO }), title: z.string().max(200).default('') },
  { error: NO_VIDEO },
)

/** Before the form is read: nobody else may make the server hold so large a one. */
async function onRequest(request: FastifyRequest): Promise<void> {
  if (!requireSession(request).isPlatformOwner)
    throw new Refusal(403, 'Only the platform owner can change the guide videos.')
}

/** The videos of the help page. */
export async function helpRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get(HELP_GUIDES_PATH, async () => ({
    guides: await database.query<HelpGuide>(`select ${GUIDE} from help_guides order by topic_id`),
  }))

  const config = { multipartOptions: { limits: { fileSize: MOST_VIDEO_BYTES } } }
  app.post(`${HELP_GUIDES_PATH}/:topic`, { onRequest, config }, async request => {
    const { topic } = topicAddress.parse(request.params)
    const { video, title } = uploadForm.parse(request.body)
    const found = videoTypeOf(video)
    if (!found) throw new Refusal(415, NO_VIDEO)
    // A second upload for a topic updates its row, name included, so the old address finds nothing
    // from then on. The 16 random bytes give 32 hex digits before the ending.
    const [guide] = await database.query<HelpGuide>(
      `insert into help_guides (topic_id, title, name, type, bytes) values ($1, $2, $3, $4, $5)
       on conflict (topic_id) do update set
         title = excluded.title, name = excluded.name, type = excluded.type, bytes = excluded.bytes
       returning ${GUIDE}`,
      [topic, title, `${randomBytes(16).toString('hex')}.${found.ending}`, found.type, video],
    )
    return { guide }
  })

  app.delete(`${HELP_GUIDES_PATH}/:topic`, { onRequest }, async request => {
    // A topic without a video deletes no row and is answered with success all the same.
    await database.query('delete from help_guides where topic_id = $1', [
      topicAddress.parse(request.params).topic,
    ])
    return { success: true }
  })

  // Offsets count from 0 here but from 1 in SQL: start 1000 with length 500 asks for 500 bytes
  // from position 1001. The size came from an earlier query, so the row may have gone in between.
  async function read(name: string, start: number, length: number): Promise<Buffer> {
    const [portion] = await database.query<{ bytes: Buffer }>(
      'select substring(bytes from $2::int for $3::int) as bytes from help_guides where name = $1',
      [name, start + 1, length],
    )
    if (!portion) throw new Refusal(404, 'This video has just been replaced.')
    return portion.bytes
  }

  // Without a session: a <video> sends no token. Safari plays nothing that it cannot fetch in ranges.
  for (const root of ['/pos', ''])
    app.get(`${root}${FOLDER}:name`, { config: { public: true } }, async (request, reply) => {
      const { name } = videoAddress.parse(request.params)
      const [video] = await database.query<{ type: string; size: number }>(
        'select type, octet_length(bytes) as size from help_guides where name = $1',
        [name],
      )
      if (!video) throw new Refusal(404, 'There is no video at this address.')
      return sendByteRange(
        reply.type(video.type).header('cache-control', 'public, max-age=31536000, immutable'),
        {
          size: video.size,
          // Bound to the name and not to the topic: after a replacement this gives 404 instead of
          // mixing parts of two videos.
          read: (start, length) => read(name, start, length),
        },
      )
    })
}
