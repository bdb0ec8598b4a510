/*
 * Works out what a sheet would bring in, without writing. The mapping, the destination and the
 * saved names come first; then each row gets an identity, and one pass puts it into a single
 * group: skipped, omitted, repeated, already imported, faulty or fresh. `check` carries the counts
 * and messages, while `fresh` carries the rows to write. Names that still need a record travel in
 * `fresh` as shared `Named` objects with a null id.
 */
import { setImmediate } from 'node:timers/promises'
import {
  checkSheetMapping,
  type SheetImportCheck,
  type SheetImportIssue,
} from '../../../../common/console/sheetImports'
import { cellText, type ImportRow, type SheetReadResult } from '../../../../common/console/sheets'
import { sumOf } from '../../../../common/money'
import type { Queries } from '../../../database/database'
import { Refusal } from '../../../http/refusal'
import type { Fields } from '../../../records/effects/effects'
import { requireDestination, withoutImported } from '../destination'
import type { ImportForm } from './form'
import type { SheetKind } from './kinds'
import { findKnownBills } from './knownBills'
import { loadSavedNames, type Named, nameFinder } from './names'
import { RowReader } from './RowReader'

export interface Plan {
  check: SheetImportCheck
  fresh: { localId: string; fields: Fields; names: Named[] }[]
}

/** Tills are answered between the rows. */
const ROWS_AT_ONCE = 500

/** A row is known by its id; without one by the sheet's own cells, and by its turn among rows that are equal. */
async function identifyRows({ kind, fields }: SheetKind, rows: ImportRow[], form: ImportForm) {
  // Counts how often the same cells have come by. Three equal rows without an id get the turns 1,
  // 2 and 3, so they stay three rows, and the same file gives the same three identities next time.
  const turns = new Map<string, number>()
  const identified = []
  for (const row of rows) {
    if (identified.length % ROWS_AT_ONCE === 0) await setImmediate()
    const number = Number(row.__sourceRow)
    // Reads the sheet alone, without the corrections of the form. The identity of a row without an
    // id is built from this, so correcting one of its other cells does not turn it into a new row.
    const own = (field: string) => cellText(row, form.mapping[field])
    // An override that is an empty text still wins over the cell, since `??` gives way only to
    // null and undefined.
    const reader = new RowReader(field => form.row_overrides[number]?.[field]?.trim() ?? own(field))
    const sourceId = reader.text('source_id')
    const cells = sourceId ? '' : JSON.stringify(fields.map(({ id }) => own(id)))
    turns.set(cells, (turns.get(cells) ?? 0) + 1)
    const identity = sourceId ? [kind, sourceId] : [kind, cells, turns.get(cells)]
    identified.push({ number, reader, identity })
  }
  return identified
}

/** What an import of this sheet would do. It writes nothing: the dry run ends here, and the import begins here. */
export async function planImport(
  queries: Queries,
  sheetKind: SheetKind,
  sheet: SheetReadResult,
  form: ImportForm,
): Promise<Plan> {
  // A wrong mapping is refused before the first query.
  const faults = checkSheetMapping(sheetKind.fields, form.mapping, sheet.columns)
  if (faults.length > 0) throw new Refusal(422, faults.join(' '))
  await requireDestination(queries, form)
  const saved = await loadSavedNames(queries, form)
  const find = {
    accounts: nameFinder('accounts', saved.accounts, form.account_aliases, form.create_missing_accounts),
    suppliers: nameFinder('suppliers', saved.suppliers, form.supplier_aliases, form.create_missing_suppliers),
  }
  const rows = await identifyRows(sheetKind, sheet.rows, form)
  // Round 0 takes the identity as it is; a later round adds a part such as `round 1`, which makes
  // a different identity for the same row.
  const missing = await withoutImported(queries, sheetKind.kind, form, rows, ({ identity }, round) =>
    round === 0 ? identity : [...identity, `round ${round}`],
  )
  // Keyed by the row object itself, so the lookup in the loop works only with the very objects of
  // `rows`.
  const localIds = new Map(missing.map(({ row, localId }) => [row, localId]))
  const bills =
    sheetKind.kind === 'supplier_bills'
      ? await findKnownBills(
          queries,
          form,
          rows.map(row => row.reader.text('source_id')),
        )
      : undefined

  const skipped = new Set(form.skip_rows)
  const firstRows = new Map<string, number>()
  const fresh: Plan['fresh'] = []
  const issues: SheetImportIssue[] = []
  const omitted: number[] = []
  const counts = { already_imported: 0, skipped_issue_rows: 0 }
  // The order of the tests decides where a row is counted. Skipped and omitted rows never enter
  // `firstRows`, so skipping the first of two rows with the same id lets the second one through.
  for (const [index, row] of rows.entries()) {
    if (index % ROWS_AT_ONCE === 0) await setImmediate()
    const { number, reader, identity } = row
    const key = String(identity)
    if (skipped.has(number)) counts.skipped_issue_rows++
    else if (form.skip_non_positive && sheetKind.isOmittable(reader.text('amount'))) omitted.push(number)
    else if (firstRows.has(key))
      issues.push({
        row: number,
        messages: [`${sheetKind.idLabel} is the same as on row ${firstRows.get(key)}.`],
      })
    else {
      firstRows.set(key, number)
      const localId = localIds.get(row)
      if (bills?.has(reader) || !localId) {
        counts.already_imported++
        continue
      }
      // `read` leaves its complaints and the names it met on the reader. One message is enough to
      // keep the row out of `fresh`.
      const fields = sheetKind.read(reader, find, form)
      if (reader.messages.length > 0) issues.push({ row: number, messages: reader.messages })
      else fresh.push({ localId, fields, names: reader.names })
    }
  }

  // The set removes repeats by object, which works because `nameFinder` gives equal names the same
  // one. Names used only by faulty rows are not counted.
  const newNames = [...new Set(fresh.flatMap(row => row.names))].filter(named => named.id === null)
  const findings = bills?.findings()
  // `error_count` counts messages, not rows: a row with two messages adds 2. `skipped_rows` lists
  // the first 50 at most, while `skipped_non_positive` has the full number.
  const check = {
    valid: issues.length === 0 && !findings?.target_conflicts,
    rows: rows.length,
    new: fresh.length,
    ...counts,
    skipped_non_positive: omitted.length,
    skipped_rows: omitted.slice(0, 50),
    error_count: sumOf(issues, issue => issue.messages.length),
    issues,
    accounts_to_create: newNames.filter(named => named.kind === 'accounts').length,
    suppliers_to_create: newNames.filter(named => named.kind === 'suppliers').length,
    ...findings,
  }
  return { check, fresh }
}
