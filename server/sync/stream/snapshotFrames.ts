import { SALE_MOVEMENT_DAYS } from '../../../common/records/fingerprints'
import { FIRST_KINDS } from '../../../common/records/firstKinds'
import { KINDS, type Kind } from '../../../common/records/kinds'
import type { Queries } from '../../database/database'
import { readPortions } from '../../records/portions'
import { inBranch, type Place, positionText } from './changes'
import { grantRows } from './grants'

/** A device reads a frame in one piece, and a cheap one stands still meanwhile. */
const ROWS_PER_FRAME = 500
const RECENT_DAYS = 30

const GROWING: Kind[] = ['sales', 'sale_items', 'sale_payments', 'stock_movements']
// The table holds every kind and nothing else.
const REST = (Object.keys(KINDS) as Kind[]).filter(
  kind => !FIRST_KINDS.includes(kind) && !GROWING.includes(kind),
)

const DELETED_TOO: Partial<Record<Kind, string>> = {
  // A till also shows the bills that were retrieved lately.
  held_bills: '(deleted_at is null or deleted_at >= $4)',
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
    const asked = { rows: ROWS_PER_FRAME, after: after?.step === index ? after.after_id : 0 }
    for await (const records of readStep(queries, place, cut, step, asked)) {
      const rows = records.flatMap(record => deviceRows(step.kind, record.json, cut))
      const after_id = records.at(-1)?.id ?? asked.after
      const snap_wm: FrameMark = { phase: 'initial', ...cut, step: index, after_id }
      yield { table: step.kind, count: rows.length, rows: `[${rows.join(',')}]`, snap_wm }
    }
  }
}

function readStep(
  queries: Queries,
  { businessId, branchId }: Place,
  { epoch }: Cut,
  { kind, age }: Step,
  asked: Parameters<typeof readPortions>[3],
) {
  const recent = new Date(epoch - RECENT_DAYS * 24 * 3600_000)
  const isOfAge = { recent: 'created_at >= $4', old: 'created_at < $4' }
  return readPortions(
    queries,
    `business_id = $1 and kind = $2 and ${inBranch('$3')} and ${isTold(kind)}
      and ${age ? isOfAge[age] : '$4::timestamptz is not null'}`,
    [businessId, kind, branchId, recent],
    asked,
  )
}

/** The record as devices store it, in one row or several. */
export function deviceRows(kind: Kind, json: string, cut: Pick<Cut, 'changes_wm0'>): string[] {
  if (kind === 'user_permissions') return grantRows(json).map(row => JSON.stringify(row))
  // Devices take a later change of stock for newer than this row.
  if (kind === 'products') return [`${json.slice(0, -1)},"_stock_snapshot_at":"${cut.changes_wm0}Z"}`]
  return [json]
}
