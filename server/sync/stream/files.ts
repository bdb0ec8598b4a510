import { randomBytes } from 'node:crypto'
import { Readable, pipeline as streamThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { constants, createBrotliCompress, createBrotliDecompress } from 'node:zlib'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { requireSession } from '../../accounts/gate'
import { findFounder } from '../../accounts/people'
import type { Queries } from '../../database/database'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import type { Place } from './changes'

/** It keeps the last four megabytes. */
const BYTES_OF_A_READER = 5_000_000
/**
 * Measured with 60 MB of products and sales: quality 3 takes 0.5 s for 3.6 MB, quality 5 1.9 s for 3.1 MB, quality 9
 * 7.3 s for 3.0 MB.
 */
const BROTLI = { params: { [constants.BROTLI_PARAM_QUALITY]: 3 }, chunkSize: 256 * 1024 }

export interface StoredFile {
  download_id: string
  raw_bytes: number
  compressed_bytes: number
  encoding: 'br'
}

/** A device whose file has gone begins anew, as after a day. */
const MOST_BYTES = { business_id: 500_000_000, founder_id: 5_000_000_000 }

/** Deletes the files of a business or founder behind the newest ones: those for new devices last. */
const forgetOldest = (queries: Queries, of: keyof typeof MOST_BYTES, id: number | undefined) =>
  queries.query(
    `delete from stream_files where id in (
       select id from (
         select id, sum(octet_length(bytes)) as size,
                sum(sum(octet_length(bytes))) over (order by max(expires_at) desc, id) as total
           from stream_files where ${of} = $1 group by id) file
        where total - size > $2)`,
    [id, MOST_BYTES[of]],
  )

/** Of those that nobody needs any more, some at a time: whoever needs the next one waits for it. */
const MOST_OLD_PARTS = 1000
const forgetExpired = (queries: Queries) =>
  queries.query(
    `delete from stream_files where (id, part) in (
       select id, part from stream_files where expires_at < now() limit $1 for update skip locked)`,
    [MOST_OLD_PARTS],
  )

/**
 * Compresses a file for the devices of a branch, who fetch it over HTTP once their socket has named it. Any server
 * process can give it out, and nothing of it stays in memory.
 */
export async function storeFile(
  queries: Queries,
  place: Place,
  content: Iterable<Buffer> | AsyncIterable<Buffer>,
  lifetime: '1 hour' | '1 day',
): Promise<StoredFile> {
  const id = randomBytes(16).toString('hex')
  const file: StoredFile = { download_id: id, raw_bytes: 0, compressed_bytes: 0, encoding: 'br' }
  await forgetExpired(queries)
  const founder = await findFounder(queries, place.businessId)
  await pipeline(
    async function* () {
      for await (const part of content) {
        file.raw_bytes += part.length
        yield part
      }
    },
    createBrotliCompress(BROTLI),
    async (compressed: AsyncIterable<Buffer>) => {
      let part = 0
      for await (const bytes of compressed) {
        file.compressed_bytes += bytes.length
        await queries.query(
          `insert into stream_files (id, part, business_id, branch_id, expires_at, bytes, founder_id)
           values ($1, $2, $3, $4, now() + $5::interval, $6, $7)`,
          [id, part++, place.businessId, place.branchId, lifetime, bytes, founder],
        )
      }
    },
  )
  await forgetOldest(queries, 'business_id', place.businessId)
  await forgetOldest(queries, 'founder_id', founder)
  return file
}

export async function fileRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  const params = z.object({ id: z.string() })
  for (const folder of ['initial-batches', 'changes-batches'])
    app.get(`/api/v3/sync/${folder}/:id`, async (request, reply) => {
      const { id } = params.parse(request.params)
      const { businessId, branchId } = requireSession(request)
      const readPart = async (part: number) => {
        const [row] = await database.query<{ bytes: Buffer }>(
          `select bytes from stream_files
            where id = $1 and part = $2 and business_id = $3 and branch_id is not distinct from $4`,
          [id, part, businessId, branchId],
        )
        return row?.bytes
      }
      const first = await readPart(0)
      if (!first) throw new Refusal(404, 'This download is no longer there. It will start again by itself.')

      const compressed = Readable.from(
        (async function* () {
          for (let part = 0, bytes: Buffer | undefined = first; bytes; bytes = await readPart(++part))
            yield bytes
        })(),
      )
      reply.headers({
        'content-type': folder === 'initial-batches' ? 'application/x-ndjson' : 'application/json',
        'cache-control': 'no-store',
      })
      // Browsers read brotli over https and on localhost only; a till in the shop may come by plain http.
      if (/\bbr\b/.test(String(request.headers['accept-encoding'])))
        return reply.header('content-encoding', 'br').send(compressed)
      reply.raw.once('close', app.holdAnswer(request.socket, request.ip, BYTES_OF_A_READER))
      return reply.send(streamThrough(compressed, createBrotliDecompress(), () => {}))
    })
}
