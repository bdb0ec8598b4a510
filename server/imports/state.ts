import type { SharedState } from '../../common/imports/fileSettings'
import type { ColumnMapping } from '../../common/imports/mappingFields'
import {
  addReceipts,
  type ImportProgressEntry,
  importedUnits,
  linkReceipt,
  QUANTITY_TOLERANCE,
} from '../../common/imports/receipts'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import type { StateChange } from './forms'
import { MAPPED_COLUMNS, mappedFields } from './mappedFields'

/** The first two parameters of every statement about one file. */
export type FileKey = [businessId: number, fileId: string]
export const OF_FILE = 'business_id = $1 and file_id = $2'
const FILE_GONE = 'This file is no longer on the shared server. Refresh the file list.'

/** SQL: the units imported, where they are more than the sheet lists. */
export const RAISED = `case when imported > greatest(0, quantity) + ${QUANTITY_TOLERANCE} then imported end`

interface StoredFile {
  revision: number
  origin_id: string
  settings: SharedState
}

/** Until the transaction ends nobody else changes the file, its rows or their claims. */
export async function lockFile(tx: Queries, key: FileKey): Promise<StoredFile> {
  const [file] = await tx.query<StoredFile>(
    `select revision, origin_id, settings from import_files where ${OF_FILE} for update`,
    key,
  )
  if (!file) throw new Refusal(404, FILE_GONE)
  return file
}

/** One statement, so that the revision is that of the progress beside it. */
export async function readState(
  queries: Queries,
  key: FileKey,
): Promise<{ state: SharedState; revision: number }> {
  const [file] = await queries.query<
    StoredFile & { progress: SharedState['progress']; raised: Record<string, number> }
  >(
    `select revision, settings, progress, raised from import_files, (
       select coalesce(jsonb_object_agg(row_id, progress), '{}') as progress,
              coalesce(jsonb_strip_nulls(jsonb_object_agg(row_id, ${RAISED})), '{}') as raised
         from import_rows where ${OF_FILE} and progress is not null
     ) of_rows where ${OF_FILE}`,
    key,
  )
  if (!file) throw new Refusal(404, FILE_GONE)
  const { revision, settings, progress = {}, raised } = file
  await linkProducts(queries, Object.values(progress))
  return { state: { ...settings, progress, sourceQuantities: raised }, revision }
}

/** A product gets its id and code after its receipt was written, and a stored receipt is never sent anew. */
export async function linkProducts(queries: Queries, entries: ImportProgressEntry[]): Promise<void> {
  const receipts = entries.flatMap(entry => entry.receipts ?? [])
  if (receipts.length === 0) return
  const products = await queries.query<{ key: string; id: number; item_code: string | null }>(
    `select business_id || ':' || local_id as key, id, left(data->>'item_code', 200) as item_code from products
      where (business_id, local_id) in (select * from unnest($1::bigint[], $2::text[]))`,
    [receipts.map(one => one.business_id), receipts.map(one => one.product_local_id)],
  )
  const byKey = new Map(products.map(product => [product.key, product]))
  for (const entry of entries)
    entry.receipts = entry.receipts?.map(one =>
      linkReceipt(one, byKey.get(`${one.business_id}:${one.product_local_id}`)),
    )
}

/** A change that says nothing new leaves the revision as it is, so that it may be sent again. */
export async function changeState(
  tx: Queries,
  key: FileKey,
  { progress = {}, ...settings }: StateChange,
): Promise<void> {
  const file = await lockFile(tx, key)
  const rowsChanged = await mergeRows(tx, key, progress, file.revision + 1)
  // Whoever has claimed a row has booked its goods: his receipt still finds room.
  if (rowsChanged) await requireRoom(tx, key, 2 * MOST_PROGRESS_BYTES)
  await tx.query(
    `update import_files set settings = settings || $3, revision = revision + 1
      where ${OF_FILE} and ($4 or settings <> settings || $3)`,
    [...key, JSON.stringify(settings), rowsChanged],
  )
  if (settings.columnMapping) await remapRows(tx, key, file.settings.columnMapping, settings.columnMapping)
}

/** Of tens of thousands of receipts. Every device that opens the list asks for all of them at once. */
const MOST_PROGRESS_BYTES = 8_000_000

export async function requireRoom(tx: Queries, key: FileKey, most = MOST_PROGRESS_BYTES): Promise<void> {
  const [progress] = await tx.query<{ bytes: number }>(
    `select coalesce(sum(octet_length(progress::text)), 0) as bytes from import_rows where ${OF_FILE}`,
    key,
  )
  if (Number(progress?.bytes) > most)
    throw new Refusal(
      413,
      'This load list has no room for more receipts. Please import the rest from a new one.',
    )
}

async function mergeRows(
  tx: Queries,
  key: FileKey,
  sent: NonNullable<StateChange['progress']>,
  revision: number,
) {
  const rows = await tx.query<{
    row_id: string
    progress: ImportProgressEntry | null
    claim_token: string | null
  }>(`select row_id, progress, claim_token from import_rows where ${OF_FILE} and row_id = any($3)`, [
    ...key,
    Object.keys(sent),
  ])
  const merged = rows.map(({ row_id, progress, claim_token }) => {
    const { receipts = [], removed, useOriginalCost = progress?.useOriginalCost } = sent[row_id] ?? {}
    let entry = addReceipts(
      { ...progress, fileId: key[1], useOriginalCost },
      receipts.map(receipt => ({ ...receipt, row_id })),
    )
    if (removed && !entry.removed) entry = { ...entry, removed, removed_at: new Date().toISOString() }
    return {
      row_id,
      progress: entry,
      imported: importedUnits(entry),
      has_new_receipt: entry.receipts?.length !== (progress?.receipts?.length ?? 0),
      is_settled: receipts.some(receipt => receipt.shared_claim === claim_token),
    }
  })
  const changed = await tx.query(
    `update import_rows stored
        set progress = sent.progress, imported = sent.imported,
            receipt_revision = case when has_new_receipt then $4 else receipt_revision end,
            claimed_until = case when not is_settled then claimed_until end
       from jsonb_to_recordset($3)
            as sent(row_id text, progress jsonb, imported double precision, has_new_receipt boolean, is_settled boolean)
      where ${OF_FILE} and stored.row_id = sent.row_id and stored.progress is distinct from sent.progress
     returning 1`,
    [...key, JSON.stringify(merged), revision],
  )
  return changed.length > 0
}

/** Always from the item as it was read: a slip in the mapping is undone by choosing again. */
async function remapRows(
  tx: Queries,
  key: FileKey,
  before: ColumnMapping | undefined,
  mapping: ColumnMapping,
) {
  if ((['code', 'name', 'quantity'] as const).every(field => before?.[field] === mapping[field])) return
  // In portions: other requests get their turn in between.
  for (let last: string | undefined = ''; last !== undefined; ) {
    const rows: { row_id: string; item: string }[] = await tx.query(
      `select row_id, item from import_rows where ${OF_FILE} and row_id > $3 order by row_id limit 500`,
      [...key, last],
    )
    await tx.query(
      `update import_rows stored
          set (code, code_order, name, quantity) = (mapped.code, mapped.code_order, mapped.name, mapped.quantity)
         from jsonb_to_recordset($3) as mapped(${MAPPED_COLUMNS}) where ${OF_FILE} and stored.row_id = mapped.row_id`,
      [...key, JSON.stringify(rows.map(({ item }) => mappedFields(JSON.parse(item), mapping)))],
    )
    last = rows.at(-1)?.row_id
  }
}
