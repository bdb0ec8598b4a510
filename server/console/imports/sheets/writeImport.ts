/*
 * Writes the fresh rows of a plan in portions, each in a `writeRecords` call of its own. Every
 * portion checks the destination again, drops rows that are there by now, makes the lacking names
 * and only then builds its rows.
 */
import type { SheetImportOutcome } from '../../../../common/console/sheetImports'
import type { Database } from '../../../database/database'
import { Refusal } from '../../../http/refusal'
import { EFFECTS } from '../../../records/effects'
import type { Fields } from '../../../records/effects/effects'
import { findByLocalIds } from '../../../records/localIds'
import { type NewRow, writeRecords } from '../../../records/write'
import { type Destination, requireDestination } from '../destination'
import type { SheetKind } from './kinds'
import { createNamed, Named } from './names'
import type { Plan } from './planImport'

/** Tills wait for one portion at most. An import that breaks off is completed by the same file. */
const PORTION = 500

/**
 * Copies the ids as they are at this moment, so it must run after `createNamed`; earlier, a new
 * name would still give null.
 */
const withIds = (fields: Fields) =>
  Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [name, value instanceof Named ? value.id : value]),
  )

export async function writeImport(
  database: Database,
  { kind }: SheetKind,
  { check, fresh }: Plan,
  base: Destination & { created_by: number },
): Promise<SheetImportOutcome> {
  if (!check.valid) throw new Refusal(409, 'Some rows cannot be imported. Please validate all rows again.')
  const done = { imported: 0, accounts_created: 0, suppliers_created: 0 }
  // 1200 fresh rows go in portions of 500, 500 and 200.
  for (let start = 0; start < fresh.length; start += PORTION) {
    const portion = fresh.slice(start, start + PORTION)
    await writeRecords(database, base.business_id, async records => {
      await requireDestination(records, base)
      const known = await findByLocalIds(
        records,
        kind,
        base.business_id,
        portion.map(row => row.localId),
      )
      // Rows may have been written since the plan was made. Their names are left out too, so no
      // record is made for a row that is not written.
      const missing = portion.filter(row => !known.has(row.localId))
      const names = [...new Set(missing.flatMap(row => row.names))]
      // A name made in an earlier portion already has its id, and `createNamed` passes over it.
      done.accounts_created += await createNamed(records, base, 'accounts', names)
      done.suppliers_created += await createNamed(records, base, 'suppliers', names)
      const rows = missing.map(
        (row): NewRow => ({ kind, ...base, local_id: row.localId, ...withIds(row.fields) }),
      )
      await (EFFECTS[kind]?.create?.(records, rows) ?? records.createAll(rows))
      done.imported += rows.length
    })
  }
  // Fresh rows that turned out to be there count as already imported: with 30 known from the
  // check, 1200 fresh and 1190 written, the answer is 40.
  return {
    ...done,
    already_imported: check.already_imported + fresh.length - done.imported,
    skipped_issue_rows: check.skipped_issue_rows,
    skipped_non_positive: check.skipped_non_positive,
  }
}
