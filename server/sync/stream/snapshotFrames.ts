import { SALE_MOVEMENT_DAYS } from '../../../common/records/fingerprints'
import { FIRST_KINDS } from '../../../common/records/firstKinds'
import { KINDS, type Kind } from '../../../common/records/kinds'
import type { Queries } from '../../database/database'
import { RECORD_JSON } from '../../records/read'
import { inBranch, type Place, positionText } from './changes'
import { grantRows } from './grants'

/** A device reads a frame in one piece, and a cheap one stands still meanwhile. */
const ROWS_PER_FRAME = 500
/** Everybody's sales wait while the server sends a frame off. */
const FRAME_BYTES = 4_000_000
const RECENT_DAYS = 30

const GROWING: Kind[] = ['sales', 'sale_items', 'sale_payments', 'stock_movements']
// The table holds every kind and nothing else.
const REST = (Object.keys(KINDS) as Kind[]).filter(
  kind => !FIRST_KINDS.includes(kind) && !GROWING.includes(kind),
)

const DELETED_TOO: Partial<Record<Kind, string>> = {
  // A till also shows the bills that were retrieved lately.
  held_bills: '(deleted_at is null or deleted_at >= $5)',
  // The device may have sold it, or heard of it from another till, and would keep it beside what took its place.
  sales: 'true',
  sale_items: 'true',
}
const IS_KEPT = `(data->>'movement_id' like 'SALE-%' and created_at < now() - interval '${SALE_MOVEMENT_DAYS} days') is not true`
/** SQL: a new device is told of this record. */
export const isTold = (kind: Kind) =>
  DELETED_TOO[kind] ?? `deleted_at is null ${kind === 'stock_movements' ? `and ${IS_KEPT}` : ''}`

interface Step {
  kind: Kind
  age?: 'recent' | 'old'
}

/**
 * The till is open while this goes on. It must never know a sale without what was paid back of it, nor a debt without
 * its payments: the money would go out, or come in, a second time. So the sales are last, those of the last weeks first.
 */
export const STAGES: Step[][] = [
  FIRST_KINDS.map(kind => ({ kind })),
  [...REST.map(kind => ({ kind })), ...GROWING.map((kind): Step => ({ kind, age: 'recent' }))],
  GROWING.map(kind => ({ kind, age: 'old' })),
]
const ALL_STEPS = STAGES.flat()

/** The kinds that are complete after this many stages. */
export function kindsDone(stages: number): Kind[] {
  const coming = STAGES.slice(stages).flat()
  return (Object.keys(KINDS) as Kind[]).filter(kind => !coming.some(step => step.kind === kind))
}

/** The moment of a snapshot. Every change from then on follows as a change, so the rows may be read at leisure. */
export interface Cut {
  epoch: number
  /** The position where the changes go on. */
  changes_wm0: string
}

export const cutAt = (time: Date): Cut => ({ epoch: time.getTime(), changes_wm0: positionText(time) })

/** Some rows of one kind. */
export interface Frame {
  table: Kind
  count: number
  /** The rows as JSON text. */
  rows: string
  /** What a device has when it has stored this frame and all before it. */
  snap_wm: FrameMark
}

export interface FrameMark extends Cut {
  phase: 'initial'
  step: number
  after_id: number
}

/** All rows of a place, frame by frame, with or without those that a device has already. */
export async function* readFrames(
  queries: Queries,
  place: Place,
  cut: Cut,
  { steps = ALL_STEPS, after }: { steps?: Step[]; after?: FrameMark } = {},
): AsyncGenerator<Frame> {
  for (const [index, step] of steps.entries()) {
    if (after && index < after.step) continue
    let lastId = after?.step === index ? after.after_id : 0
    let most = ROWS_PER_FRAME
    for (let isWhole = false; !isWhole; ) {
      const records = await readRecords(queries, place, cut, step, lastId, most)
      const last = records.at(-1)
      if (!last) break
      isWhole = last.found === records.length && last.found < most
      // Large rows often come together, and the database reads each that it is asked for.
      most = Math.min(ROWS_PER_FRAME, 2 * records.length)
      lastId = last.id
      const rows = records.flatMap(record => deviceRows(step.kind, record.json, cut))
      const snap_wm: FrameMark = { phase: 'initial', ...cut, step: index, after_id: lastId }
      yield { table: step.kind, count: rows.length, rows: `[${rows.join(',')}]`, snap_wm }
    }
  }
}

/** `found` counts those that were asked for, of which a frame may have room for some only. */
function readRecords(
  queries: Queries,
  place: Place,
  { epoch }: Cut,
  { kind, age }: Step,
  after: number,
  most: number,
) {
  const recent = new Date(epoch - RECENT_DAYS * 24 * 3600_000)
  const isOfAge = { recent: 'created_at >= $5', old: 'created_at < $5' }
  return queries.query<{ id: number; json: string; found: number }>(
    `select id, json, found::int from (
       select id, json, count(*) over () as found,
              sum(octet_length(json)) over (order by id) - octet_length(json) as bytes_before
         from (select id, ${RECORD_JSON} as json from records
                where kind = $1 and business_id = $2 and id > $3 and ${inBranch('$4')} and ${isTold(kind)}
                  and ${age ? isOfAge[age] : '$5::timestamptz is not null'}
                order by id limit $6) asked
     ) measured
     where bytes_before < ${FRAME_BYTES} order by id`,
    [kind, place.businessId, after, place.branchId, recent, most],
  )
}

/** The record as devices store it, in one row or several. */
export function deviceRows(kind: Kind, json: string, cut: Pick<Cut, 'changes_wm0'>): string[] {
  if (kind === 'user_permissions') return grantRows(json).map(row => JSON.stringify(row))
  // Devices take a later change of stock for newer than this row.
  if (kind === 'products') return [`${json.slice(0, -1)},"_stock_snapshot_at":"${cut.changes_wm0}Z"}`]
  return [json]
}
