import { createHash } from 'node:crypto'
import { expect } from 'vitest'
import type { Caller } from '../../accounts/testing'
import { connect, type TestSocket } from '../../testingSockets'

/** What a device has stored, by `<table>:<id>`, and how far it is. It outlives its sockets. */
export interface DeviceCopy {
  rows: Map<string, Record<string, unknown>>
  since?: string
  next_cursor_id: number
}

export const emptyCopy = (): DeviceCopy => ({ rows: new Map(), next_cursor_id: 0 })

const STAGED = ['initial_brotli_http', 'initial_brotli_snapshot', 'initial_brotli_staged_v1']

export async function greet(address: string, { token }: Caller, hello: object): Promise<TestSocket> {
  const socket = await connect(address, '/api/v3/sync/ws', token)
  socket.send({ type: 'hello', protocol_version: 3, next_cursor_id: 0, epoch: 0, batch_size: 500, ...hello })
  return socket
}

/** Connects a device that begins anew and takes its data in stages, as every device does first. */
export async function startDownload(address: string, caller: Caller, hello: object = {}) {
  const socket = await greet(address, caller, { initial_done: false, features: STAGED, ...hello })
  const ready = await socket.next('session_ready')
  socket.send({ type: 'start_initial' })
  return { socket, ready }
}

/** Connects a device that has its first download, and stores all that comes until it is up to date. */
export async function catchUp(address: string, caller: Caller, copy: DeviceCopy, hello: object = {}) {
  const { since, next_cursor_id } = copy
  const socket = await greet(address, caller, { initial_done: true, since, next_cursor_id, ...hello })
  while (!(await storeBatch(socket, copy)).live);
  return socket
}

/** Stores the next batch of changes and says so. */
export async function storeBatch(socket: TestSocket, copy: DeviceCopy) {
  const batch = await socket.next('changes_batch')
  const rows = batch.rows as {
    entity: string
    entity_id: number
    action: string
    data: Record<string, unknown>
  }[]
  for (const { entity, entity_id, action, data } of rows)
    if (action === 'delete') copy.rows.delete(`${entity}:${entity_id}`)
    else copy.rows.set(`${entity}:${entity_id}`, data)
  copy.since = batch.next_since as string
  copy.next_cursor_id = batch.next_cursor_id as number
  socket.send({ type: 'changes_received', wm: batch.wm })
  return { ...batch, rows, live: batch.live as boolean }
}

/** Loads a framed file and checks it line by line against its announcement, as devices do. */
export async function loadFrames(address: string, { token }: Caller, file: Record<string, unknown>) {
  const answer = await fetch(`${address}/api/v3/sync/initial-batches/${file.download_id}`, {
    headers: { authorization: `Bearer ${token}`, 'accept-encoding': 'br' },
  })
  expect([answer.status, answer.headers.get('content-encoding')]).toEqual([200, 'br'])
  const text = await answer.text()
  expect(Buffer.byteLength(text)).toBe(file.raw_bytes)
  const lines = text.split('\n')
  expect(lines.pop()).toBe('')
  const records = lines.filter((_line, index) => index % 2 === 1)
  const digests = records.map(line => createHash('sha256').update(line).digest('hex'))
  expect(digests).toEqual(file.frame_hashes)
  expect(lines.filter((_line, index) => index % 2 === 0).map(line => JSON.parse(line))).toEqual(
    records.map((line, index) => ({ sha256: digests[index], bytes: Buffer.byteLength(line) })),
  )

  const frames = records.map(line => JSON.parse(line))
  const end = frames.pop()
  const rows = frames.flatMap(({ table, rows }) => rows.map((row: object) => ({ table, ...row })))
  expect(end).toEqual({
    type: 'initial_snapshot_end',
    frames: file.frames,
    total_rows: rows.length,
    snap_wm: file.snap_wm,
  })
  return rows as (Record<string, unknown> & { table: string })[]
}
