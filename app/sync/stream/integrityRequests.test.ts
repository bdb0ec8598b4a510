import { expect, test, vi } from 'vitest'
import { IntegrityRequests } from './integrityRequests'
import type { StreamMessage } from './streamSocket'

function connected() {
  const sent: StreamMessage[] = []
  const requests = new IntegrityRequests({
    send: message => sent.push(message) > 0,
    canCompare: () => true,
    canRepair: () => true,
    batchSize: () => 3_000,
  })
  /** The server answers the latest request. */
  const answer = (type: string, fields: object = {}) =>
    requests.hear({ type, request_id: sent.findLast(message => message.request_id)?.request_id, ...fields })
  return { requests, sent, answer }
}

test('the hashes of a table come in pages', async () => {
  const { requests, answer } = connected()
  const hashes = requests.requestHashes('sales')
  answer('integrity_hashes', { table: 'sales', count: 3, rows: [{ id: 1, h: 'a' }], done: false })
  answer('integrity_hashes', { rows: [{ id: 2, h: 'b' }], done: false })
  answer('integrity_hashes', { rows: [{ id: 3, h: 'c' }], done: true })
  expect(await hashes).toMatchObject({ table: 'sales', count: 3, rows: [{ id: 1 }, { id: 2 }, { id: 3 }] })
})

test('rows are asked for by the ids of the server', () => {
  const { requests, sent } = connected()
  void requests.requestRows('sales', ['5', 5, 0, -2, 'x'])
  expect(sent[0]).toMatchObject({ type: 'integrity_rows', table: 'sales', ids: [5] })
})

test('a repaired portion is acknowledged once it is stored', async () => {
  const { requests, sent, answer } = connected()
  let store = (_count: number) => {}
  const applyBatch = () =>
    new Promise<number>(resolve => {
      store = resolve
    })
  const repair = requests.repair({ digests: {}, local_hashes: {}, applyBatch })
  await expect(requests.repair({ digests: {}, local_hashes: {}, applyBatch })).rejects.toThrow(
    'integrity_v2_busy',
  )
  answer('integrity_v2_totals', { need_total: 1 })
  answer('integrity_v2_batch', { table: 'sales', rows: [{ id: 1 }], snap_wm: { offset: 0 } })
  expect(sent).toHaveLength(1)
  store(1)
  await vi.waitFor(() => expect(sent[1]).toEqual({ type: 'ack', wm: { offset: 0 } }))
  answer('integrity_v2_done', { matched: ['sales'] })
  expect(await repair).toMatchObject({ repaired: 1, matched: ['sales'], totals: { need_total: 1 } })
})

test('a lost connection ends every request', async () => {
  const { requests } = connected()
  const digest = requests.requestDigest(['sales'])
  requests.endAll('sync_v3_disconnected')
  await expect(digest).rejects.toThrow('sync_v3_disconnected')
})
