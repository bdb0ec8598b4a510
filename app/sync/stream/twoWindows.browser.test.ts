/*
 * Runs two first downloads for the same user over one shared storage, as two windows would. Each
 * has its own fake socket, which only records the watermarks it is asked to send. Offers are
 * handed in directly, while the file texts come from a replaced fetch. One window finishes first;
 * the other must then fail on its last file and still report that it is done.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sha256Hex } from '../../../common/records/fingerprints'
import { authService } from '../../auth/authService'
import { newToken, person } from '../../auth/testing'
import { getById } from '../../storage/reads/queries'
import { withoutOfflineDB } from '../../storage/testing'
import { FirstDownload } from './firstDownload'
import type { StreamMessage, StreamSocket } from './streamSocket'
import { readV3State } from './streamState'

const shop = person({ id: 6, business_id: 1, branch_id: 2 })
const cut = '2026-03-01T10:00:00.000'

/** The three files of a download, each with one customer in it. */
const files = [1, 2, 3].map(stage => {
  const snap_wm = { phase: 'initial', epoch: 9, staged: true, stage, changes_wm0: cut }
  const rows = [{ id: stage, business_id: 1, customer_name: `Customer ${stage}` }]
  const records = [{ table: 'customers', rows }, { type: 'initial_snapshot_end' }].map(one =>
    JSON.stringify(one),
  )
  // Each record follows a line with its hash and size. The length in characters serves as the byte
  // count because these records are plain ASCII.
  const text = records.map(one => `{"sha256":"${sha256Hex(one)}","bytes":${one.length}}\n${one}\n`).join('')
  const offer = {
    type: 'initial_stage_download',
    stage,
    epoch: 9,
    total_rows: 1,
    tables_done: ['customers'],
    snap_wm,
    download_id: `${stage}`,
    raw_bytes: text.length,
    frames: 1,
    frame_hashes: records.map(sha256Hex),
  }
  return { text, offer }
})

function openWindow() {
  const onDone = vi.fn(async () => {})
  const download = new FirstDownload({
    user: shop,
    signal: new AbortController().signal,
    getToken: async () => 'token',
    onDone,
  })
  const acks: unknown[] = []
  // The download only sends over it.
  const socket = {
    isOpen: true,
    send: (message: StreamMessage) => acks.push(message.wm),
  } as unknown as StreamSocket
  const takes = (stage: number) => download.receive(files[stage - 1]?.offer as StreamMessage, socket)
  return { download, onDone, acks, takes }
}

beforeEach(async () => {
  await withoutOfflineDB()
  await authService.signIn({ token: newToken(), user: shop })
  // The last character of the address picks the file: 2 gives files[1], and an ending that matches
  // no file gives an empty object.
  vi.stubGlobal('fetch', async (url: string) => new Response(files[Number(url.at(-1)) - 1]?.text ?? '{}'))
})
afterEach(() => vi.unstubAllGlobals())

test('of two windows that load the first data, both follow the changes afterwards', async () => {
  const [till, office] = [openWindow(), openWindow()]
  // The office has its last files before its first one.
  const early = [office.takes(2), office.takes(3)]
  // Both are settled before the till starts, so the office lacks only stage 1 when the till
  // completes the download.
  await Promise.all(early)
  for (const stage of [1, 2, 3]) await till.takes(stage)
  expect(till.onDone).toHaveBeenCalledOnce()
  expect(till.acks).toHaveLength(3)
  expect((await readV3State(shop)).initialDone).toBe(true)

  // The till has already marked the first download as done, so this late file is refused. onDone
  // must run all the same, or the office would not go on to follow the changes.
  await expect(office.takes(1)).rejects.toThrow('Another window')
  expect(office.onDone).toHaveBeenCalledOnce()
  for (const id of [1, 2, 3]) expect(await getById('tables', `customers:${id}`)).toBeTruthy()
})
