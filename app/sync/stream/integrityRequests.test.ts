/*
 * Runs `IntegrityRequests` against a fake link that records what is sent, while answers are fed in
 * by hand under the id of the latest request. One test follows a repair from start to finish, the
 * other cuts off an open digest request.
 */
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

test('a repaired portion is acknowledged once it is stored', async () => {
  const { requests, sent, answer } = connected()
  let store = () => {}
  // Storing hangs until the test calls `store`, so that the moment before the ack can be looked
  // at.
  const applyBatch = () =>
    new Promise<void>(resolve => {
      store = resolve
    })
  const comparison = { tables: ['sales'], digests: {}, local_hashes: {}, window_days: 7, applyBatch }
  const repair = requests.repair(comparison)
  await expect(requests.repair(comparison)).rejects.toThrow('integrity_v2_busy')
  answer('integrity_v2_totals', { need_total: 1 })
  answer('integrity_v2_batch', { table: 'sales', rows: [{ id: 1 }], snap_wm: { offset: 0 } })
  // Only the start message is out, because the ack waits for `applyBatch`.
  expect(sent).toHaveLength(1)
  store()
  await vi.waitFor(() => expect(sent[1]).toEqual({ type: 'ack', wm: { offset: 0 } }))
  answer('integrity_v2_done', { matched: ['sales'] })
  await repair
})

test('a lost connection ends every request', async () => {
  const { requests } = connected()
  // The request is registered before this call returns its promise, so `endAll` already finds it.
  const digest = requests.requestDigest(['sales'], 7)
  requests.endAll('sync_v3_disconnected')
  await expect(digest).rejects.toThrow('sync_v3_disconnected')
})
