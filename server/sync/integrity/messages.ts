import { z } from 'zod'
import { HOT_INTEGRITY_TABLES, type IntegrityTable } from '../../../common/records/fingerprints'
import type { Message } from '../../accounts/deviceSockets'
import { isListOf, texts } from '../../http/longLists'
import { MOST_BYTES } from '../../records/portions'
import type { MessageHandlers, StreamDevice } from '../stream/device'
import {
  comparedTable,
  findDifference,
  readDigest,
  readDigests,
  readHashes,
  readRows,
  sentDigests,
  sentHashes,
} from './compare'

const HASHES_PER_MESSAGE = 20_000
/** They stay in memory until the device has stored them, and hundreds may leave it at that. */
const BYTES_PER_BATCH = 400_000
/** The device gives the whole comparison ten minutes. */
const MAX_SILENCE_MS = 600_000

const days = z.number().int().positive()
const digestRequest = z.object({
  tables: texts.default([]),
  count_only: z.boolean().default(false),
  window_days: days.optional(),
})
const rowsRequest = z.object({ table: comparedTable, ids: z.custom<number[]>(isListOf(Number.isInteger)) })
const comparisonRequest = z.object({
  request_id: z.union([z.string().max(100), z.number()]).optional(),
  digests: sentDigests,
  local_hashes: sentHashes,
  tables: texts.default([...HOT_INTEGRITY_TABLES]),
  window_days: days,
  batch_size: z.number().int().min(1).max(10_000),
})

/** How devices compare their copy with the server's over the change stream. */
export function integrityMessages(): MessageHandlers {
  /** One at a time for each device: it keeps all its hashes here meanwhile. */
  const comparing = new WeakSet<StreamDevice>()
  /** A device that asks again has given up on what it asked before. */
  const latest = new WeakMap<StreamDevice, Message>()

  return {
    async integrity_digest(device, { request_id, ...message }) {
      const { tables, count_only, window_days } = digestRequest.parse(message)
      const digests = await readDigests(at(device), tables, {
        windowDays: window_days,
        countOnly: count_only,
      })
      const generated_at = new Date().toISOString()
      device.send({ type: 'integrity_digest', request_id, tables: digests, generated_at })
    },

    async integrity_hashes(device, { request_id, ...message }) {
      const table = comparedTable.safeParse(message.table).data
      const answer = { type: 'integrity_hashes', request_id, table: message.table, algorithm: 'sha256-v1' }
      if (!table) return device.send({ ...answer, rows: [], error: 'unknown_table', done: true })
      const rows = await readHashes({ ...at(device), table })
      const { businessId: business_id, branchId: branch_id } = device.place
      for (let start = 0; start === 0 || start < rows.length; start += HASHES_PER_MESSAGE)
        device.send({
          ...answer,
          business_id,
          branch_id,
          count: rows.length,
          rows: rows.slice(start, start + HASHES_PER_MESSAGE),
          done: start + HASHES_PER_MESSAGE >= rows.length,
        })
    },

    async integrity_rows(device, { request_id, ...message }) {
      const request = rowsRequest.safeParse(message).data
      if (!request) return device.send({ type: 'integrity_rows', request_id, error: 'unknown_table' })
      const { table, ids } = request
      const head = { type: 'integrity_rows', request_id, table }
      // There is one answer. What it has no room for is found missing the next time.
      const portions = readRows({ ...at(device), table }, ids, { rows: ids.length, bytes: MOST_BYTES })
      const { value: rows } = await portions.next()
      device.socket.sendText(withRows(head, rows ?? []))
    },

    async integrity_v2_start(device, message) {
      latest.set(device, message)
      device.wake()
      if (comparing.has(device)) return
      comparing.add(device)
      device.begin(() => answerLatest(device, latest).finally(() => comparing.delete(device)))
    },
  }
}

async function answerLatest(device: StreamDevice, latest: WeakMap<StreamDevice, Message>): Promise<void> {
  for (let asked = latest.get(device); asked; asked = latest.get(device)) {
    const question = asked
    const isLatest = () => !device.hasGone && latest.get(device) === question
    await compareAndRepair(device, question, isLatest)
    if (latest.get(device) === question) latest.delete(device)
  }
}

/** Tells the device what differs, and gives the ids of the rows that it needs, as long as it waits for them. */
async function compare(device: StreamDevice, question: Message, isAwaited: () => boolean) {
  const { request_id, digests, local_hashes, tables, window_days, batch_size } =
    comparisonRequest.parse(question)
  const matched: IntegrityTable[] = []
  const mismatched: { table: IntegrityTable; local_count: number; server_count: number; need_ids: number }[] =
    []
  const needed = new Map<IntegrityTable, number[]>()
  for (const name of new Set(tables)) {
    if (!isAwaited()) return null
    const table = comparedTable.safeParse(name).data
    if (!table) continue
    const comparison = { ...at(device), table, windowDays: window_days }
    const { count, fingerprint } = await readDigest(comparison)
    if (fingerprint === digests[table]?.fingerprint) {
      matched.push(table)
      continue
    }
    const { missing, changed } = await findDifference(comparison, local_hashes[table] ?? [])
    const ids = [...missing, ...changed]
    needed.set(table, ids)
    const local_count = digests[table]?.count ?? 0
    mismatched.push({ table, local_count, server_count: count, need_ids: ids.length })
  }

  const need_total = mismatched.reduce((sum, { need_ids }) => sum + need_ids, 0)
  const result = { request_id, matched, mismatched, batch_size }
  device.send({ type: 'integrity_v2_totals', ...result, need_total })
  return { needed, need_total, result }
}

/** Then sends those rows, each batch when the device has stored the last one. */
async function compareAndRepair(
  device: StreamDevice,
  question: Message,
  isAwaited: () => boolean,
): Promise<void> {
  const comparison = await compare(device, question, isAwaited)
  // The device may never say that it has stored them, and what it has sent is as long as its whole copy.
  for (const name of Object.keys(question)) delete question[name]
  if (!comparison) return
  const { needed, need_total, result } = comparison
  const { request_id, batch_size } = result
  for (const [table, ids] of needed)
    for (let start = 0; start < ids.length; start += batch_size) {
      let offset = start
      const asked = ids.slice(start, start + batch_size)
      const portions = { rows: batch_size, bytes: BYTES_PER_BATCH }
      for await (const rows of readRows({ ...at(device), table }, asked, portions)) {
        const snap_wm = { phase: 'integrity', table, offset }
        device.socket.sendText(withRows({ type: 'integrity_v2_batch', request_id, table, snap_wm }, rows))
        await device.confirms(snap_wm, MAX_SILENCE_MS, isAwaited)
        if (!isAwaited()) return
        offset += rows.length
      }
    }
  device.send({ type: 'integrity_v2_done', ...result, errors: [], repaired_ids: need_total })
}

const at = ({ database, place }: StreamDevice) => ({ queries: database, place })

/** The rows are JSON text already. */
const withRows = (message: Message, rows: { json: string }[]) =>
  `{"rows":[${rows.map(row => row.json).join(',')}],${JSON.stringify(message).slice(1)}`
