import { isDeepStrictEqual } from 'node:util'
import type { Kind, ShopRecord } from '../../../common/kinds'
import type { Fields } from '../../records/effects/effects'
import type { RecordWriter } from '../../records/write'
import type { Change } from './changes'

/** Who set a field last: when it arrived here, from which device, and when staff had made the change there. */
interface Edit {
  at: string
  by: string | null
  made: string | null
}
export type Edits = Record<string, Edit>

/** Their fields belong together or follow rules of their own, so that the last one to arrive always counts. */
const WITHOUT_CONFLICTS: readonly Kind[] = [
  'sales',
  'sale_items',
  'refunds',
  'refund_items',
  'exchange_tokens',
  'held_bills',
  'cash_registers',
  'stock_movements',
  'transactions',
  'timecards',
]

export async function readEdits(records: RecordWriter, record: ShopRecord): Promise<Edits> {
  const [row] = await records.query<{ edits: Edits }>(
    'select edits from field_edits where business_id = $1 and id = $2',
    [record.business_id, record.id],
  )
  return row?.edits ?? {}
}

export async function storeEdits(
  records: RecordWriter,
  record: ShopRecord,
  change: Change,
  by: string | null,
): Promise<void> {
  const edit: Edit = { at: records.time.toISOString(), by, made: change.madeAt }
  const edits = Object.fromEntries(Object.keys(change.fields).map(name => [name, edit]))
  await records.query(
    `insert into field_edits values ($1, $2, $3)
     on conflict (business_id, id) do update set edits = field_edits.edits || excluded.edits`,
    [record.business_id, record.id, JSON.stringify(edits)],
  )
}

/** Whether this very change was applied before: then it does nothing, even if others have changed the record since. */
export function isRepeated(edits: Edits, change: Change, by: string | null): boolean {
  const names = Object.keys(change.fields)
  return (
    change.madeAt !== null &&
    names.length > 0 &&
    names.every(name => edits[name]?.made === change.madeAt && edits[name]?.by === by)
  )
}

/** The fields that another device has changed here after staff made this change, each to something else. */
export function conflictingFields(
  edits: Edits,
  record: ShopRecord,
  change: Change,
  by: string | null,
): string[] {
  const { madeAt, fields, kind } = change
  if (madeAt === null || WITHOUT_CONFLICTS.includes(kind)) return []
  return Object.keys(fields).filter(name => {
    const edit = edits[name]
    return edit && edit.by !== by && edit.at > madeAt && !isDeepStrictEqual(record[name], fields[name])
  })
}

export const pick = (source: Fields, names: string[]): Fields =>
  Object.fromEntries(names.map(name => [name, source[name] ?? null]))
