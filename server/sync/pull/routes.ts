import { pipeline, Readable } from 'node:stream'
import { createGzip } from 'node:zlib'
import type { FastifyInstance } from 'fastify'
import { HISTORY_KINDS } from '../../../common/records/positions'
import type { Ground } from '../../http/ground'
import { followedPlace } from '../reads'
import { type Cut, type Frame, readFrames, STAGES } from '../stream/snapshotFrames'
import { takeCut } from '../stream/snapshots'

const isHistory = (kind: string) => HISTORY_KINDS.some(one => one === kind)

/** Each kind once, in the order in which a till needs them. What is older of the history follows in pages. */
const STEPS = [...new Set(STAGES.flat().map(({ kind }) => kind))].map(kind => ({
  kind,
  age: isHistory(kind) ? ('recent' as const) : undefined,
}))

/** The data of a branch in one answer, for a new device whose change stream is switched off. */
export async function downloadRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  for (const path of ['initial_all_v2', 'initial_all_businesses_v2'])
    app.get(`/api/v1/sync/${path}`, async (request, reply) => {
      const place = followedPlace(request)
      const cut = await takeCut(database, place)
      // A failure on the way breaks the connection: devices delete the products that a whole answer lacks.
      const text = Readable.from(asJson(cut, readFrames(database, place, cut, { steps: STEPS })), {
        objectMode: false,
      })
      reply.headers({ 'content-type': 'application/json; charset=utf-8', 'cache-control': 'no-store' })
      if (!/\bgzip\b/.test(String(request.headers['accept-encoding']))) return reply.send(text)
      return reply.header('content-encoding', 'gzip').send(pipeline(text, createGzip({ level: 3 }), () => {}))
    })
}

/** Frame by frame, so that no business lies in memory as a whole. */
async function* asJson(cut: Cut, frames: AsyncIterable<Frame>): AsyncGenerator<string> {
  yield `{"timestamp":"${cut.changes_wm0}Z","tables":{`
  let open: string | null = null
  for await (const { table, count, rows } of frames) {
    if (count === 0) continue
    const before = table === open ? ',' : `${open ? '],' : ''}"${table}":[`
    yield before + rows.slice(1, -1)
    open = table
  }
  yield open ? ']}}' : '}}'
}
