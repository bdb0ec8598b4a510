/*
 * Keeps a business's photos and videos in the database and hands them out again by byte range.
 * What a file is gets judged from its first bytes, not from its name. Its bytes are cut into rows
 * that each carry their offset, so a range is put together from only the rows it touches. Storing
 * writes the describing row first, because the pieces need its id, and relies on the caller's
 * transaction to undo both together.
 */
import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { buffer } from 'node:stream/consumers'
import type { FastifyReply } from 'fastify'
import { MAX_DISPLAY_MEDIA, type MediaRole, mostBytesOf, tooLarge } from '../../common/display/media'
import { HEAD_BYTES, pictureTypeOf } from '../../common/pictures/pictureType'
import { videoTypeOf } from '../../common/pictures/videoType'
import type { Queries } from '../database/database'
import { sendByteRange } from '../http/byteRange'
import { Refusal } from '../http/refusal'

// These sentences are shown after the name of the file.
export const NO_MEDIA = 'use a JPG, PNG or WebP photo, or an MP4 or WebM video.'
const ONLY_VIDEOS = 'use a video here.'
const TOO_MANY = `a business can keep ${MAX_DISPLAY_MEDIA} photos and videos. Remove one first.`

const PHOTO_ENDINGS = ['jpg', 'png', 'webp']
const PIECE_BYTES = 1024 * 1024

/** To be called in a transaction that has locked the business's list. */
export async function storeMedia(
  tx: Queries,
  businessId: number,
  role: MediaRole,
  file: { path: string; name: string },
): Promise<void> {
  const head = await buffer(createReadStream(file.path, { end: HEAD_BYTES }))
  const photo = pictureTypeOf(head)
  const found = photo && PHOTO_ENDINGS.includes(photo.ending) ? photo : videoTypeOf(head)
  if (!found) throw new Refusal(415, NO_MEDIA)
  // No list would show it, so nobody could remove it.
  if (photo && role !== 'side') throw new Refusal(415, ONLY_VIDEOS)
  // The upload route lets through whatever fits the video limit, so a photo is held to its own
  // limit here.
  const { size } = await stat(file.path)
  if (photo && size > mostBytesOf('image')) throw new Refusal(413, tooLarge('image'))

  // Sixteen random bytes make 32 hex digits. One route finds the file by this name alone, so the
  // uploader's own name is kept only as text.
  const fileName = `${randomBytes(16).toString('hex')}.${found.ending}`
  // Counting and inserting are one statement. Without a "group by" the aggregate gives one row
  // even for an empty list, so the first file gets sort 0 + 1 = 1. A full list fails the "having",
  // nothing is inserted and no id comes back. Postgres text cannot hold a NUL, hence the
  // replacement in the name.
  const [media] = await tx.query<{ id: number }>(
    `insert into display_media (business_id, file_name, name, mime, size_bytes, role, sort)
     select $1, $2, left($3, 200), $4, $5, $6, coalesce(max(sort), 0) + 1
       from display_media where business_id = $1 having count(*) < $7 returning id`,
    [businessId, fileName, file.name.replaceAll('\0', ''), found.type, size, role, MAX_DISPLAY_MEDIA],
  )
  if (!media) throw new Refusal(409, TOO_MANY)
  let position = 0
  for await (const piece of createReadStream(file.path, { highWaterMark: PIECE_BYTES })) {
    await tx.query('insert into display_media_pieces values ($1, $2, $3)', [media.id, position, piece])
    // Offsets add up the real lengths: 2.5 MiB gives pieces at 0, 1048576 and 2097152.
    position += piece.length
  }
}

/** Sends the file that meets the condition. */
export async function sendMedia(queries: Queries, reply: FastifyReply, condition: string, values: unknown[]) {
  const [file] = await queries.query<{ id: number; mime: string; size: number }>(
    `select id, mime, size_bytes as size from display_media where ${condition}`,
    values,
  )
  if (!file) throw new Refusal(404, 'There is no photo or video at this address.')
  return sendByteRange(
    reply.type(file.mime).header('cache-control', 'private, max-age=31536000, immutable'),
    {
      size: file.size,
      async read(start, length) {
        // SQL counts bytes from 1 and stops at a piece's end. For start 1000000 and length 100000,
        // piece 0 gives its last 48576 bytes from 1000001 on, and the piece at 1048576 gives its
        // first 51424.
        const parts = await queries.query<{ part: Buffer }>(
          `select substring(bytes from (greatest($2 - position, 0) + 1)::integer
                                   for ($3 - greatest($2, position))::integer) as part
             from display_media_pieces
            where media_id = $1 and position + octet_length(bytes) > $2 and position < $3 order by position`,
          [file.id, start, start + length],
        )
        if (parts.length === 0) throw new Error('The file was removed while it was being sent.')
        return Buffer.concat(parts.map(({ part }) => part))
      },
    },
  )
}
