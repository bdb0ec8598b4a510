/*
 * Breaks off a staged first download inside its second file and checks that a new `FirstDownload`
 * for the same user resumes from what was saved. A stubbed `fetch` serves three generated files,
 * and what the first object achieved reaches the second through the local database. The order
 * matters: the checks in between read the state that the abort left, before the stages are offered
 * again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sha256Hex } from '../../../common/records/fingerprints'
import { onAppEvent } from '../../foundation/events'
import { deleteByPk, getAll } from '../../storage/reads/queries'
import { withoutOfflineDB } from '../../storage/testing'
import { FirstDownload, isDownloadHere } from './firstDownload'
import type { StreamSocket } from './streamSocket'
import { readV3State } from './streamState'

const user = { id: 6, business_id: 1, branch_id: 2 }
const at = '2026-03-01T09:30:00.000Z'

beforeEach(withoutOfflineDB)
afterEach(() => vi.unstubAllGlobals())

/** The file of a stage with one frame for each customer, and the server's offer of it. */
function stageOf(stage: number, customers: number[]) {
  const records = [
    ...customers.map(id => ({ table: 'customers', rows: [{ ...user, id, created_at: at, updated_at: at }] })),
    { type: 'initial_snapshot_end' },
  ].map(record => JSON.stringify(record))
  // The byte count in front of a record is its string length, which is right only while the
  // records are plain ASCII.
  const file = records.map(record => `{"bytes":${record.length}}\n${record}\n`).join('')
  const changes_wm0 = '2026-03-01T10:00:00.000'
  // `frames` leaves out the closing record but `frame_hashes` covers it: four customers give 4
  // frames and 5 hashes.
  const offer = {
    type: 'initial_stage_download',
    stage,
    epoch: 9,
    download_id: String(stage),
    raw_bytes: file.length,
    frames: customers.length,
    frame_hashes: records.map(sha256Hex),
    total_rows: customers.length,
    tables_done: [],
    snap_wm: { phase: 'initial', epoch: 9, staged: true, stage, changes_wm0 },
  }
  return { file, offer }
}

test('a download that ends in the middle of a file goes on there', async () => {
  const stages = [stageOf(1, []), stageOf(2, [1, 2, 3, 4]), stageOf(3, [5])]
  const load = vi.fn(async (url: string) => new Response(stages[Number(url.at(-1)) - 1]?.file))
  vi.stubGlobal('fetch', load)
  const socket = { isOpen: true, send: vi.fn() } as unknown as StreamSocket // nothing else is asked of it
  const openWindow = (signal: AbortSignal) =>
    new FirstDownload({ user, signal, getToken: async () => 'token', onDone: async () => {} })
  const offerTo = (download: FirstDownload) =>
    Promise.all(stages.map(({ offer }) => download.receive(offer, socket)))

  const closing = new AbortController()
  let stored = 0
  const stop = onAppEvent('serverDataArrived', ({ entity }) => {
    // The abort comes when the third row is applied but its frame is not yet counted, so the saved
    // mark stands at 2 frames and the third is stored again later.
    if (entity === 'customers' && ++stored === 3) closing.abort()
  })
  await expect(offerTo(openWindow(closing.signal))).rejects.toThrow()
  stop()
  // No network is needed for the rest.
  expect(await isDownloadHere(user)).toBe(true)
  // Frame 1 lies behind the mark, so this row stays gone; its return would show that the file was
  // read from the start.
  await deleteByPk('tables', 'customers:1')

  const next = openWindow(new AbortController().signal)
  await next.open()
  expect(await next.mark()).toEqual({ ...stages[1]?.offer.snap_wm, stage: 1 })
  await offerTo(next)
  expect(await readV3State(user)).toMatchObject({ initialDone: true, snapWm: null })
  expect((await getAll('tables')).map(row => row.id)).toEqual([2, 3, 4, 5])
  expect(load.mock.calls.filter(([url]) => url.endsWith('2'))).toHaveLength(1)
  expect(await isDownloadHere(user)).toBe(false)
})
