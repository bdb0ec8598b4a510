/*
 * Keeps the state behind editing table rows: a local copy of the loaded page, the selected keys,
 * and the one open edit, which is a single row or the bulk form. Saves and deletes go to the
 * server row by row, and after each success the local page is adjusted, so the grid and the total
 * are right without loading again. Two tasks track the work, one for saves and one for deletes,
 * each with its own error, and while either is busy edits can be neither opened nor closed through
 * the returned functions.
 */
import { useState } from 'react'
import type { CellInput, TableRow } from '../../../../common/console/tables'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { askServer, withQuery } from '../requests'

export interface Source {
  prefix: string
  pgDatabase: string
  table: string
}

export interface RowsPage {
  rows: TableRow[]
  total: number
}

/**
 * New values by column name, sent as the body of a PATCH. An empty object means there is nothing
 * to save.
 */
export type Drafts = Record<string, CellInput>
export type RowEditing = ReturnType<typeof useRowEditing>

/**
 * The table name is encoded here, but rest goes in as it is, so callers encode their own parts, as
 * rowAddress does with the key. pg_database is spread last and cannot be replaced by an entry in
 * keys.
 */
export const addressOf = (
  { prefix, pgDatabase, table }: Source,
  rest: string,
  keys: Parameters<typeof withQuery>[1] = {},
) => withQuery(`${prefix}/tables/${encodeURIComponent(table)}/${rest}`, { ...keys, pg_database: pgDatabase })

/**
 * One shared object, because the hook compares loaded by identity. A new literal as the default
 * would differ on each render and set state without end.
 */
const NO_ROWS: RowsPage = { rows: [], total: 0 }

const askBeforeDelete = (title: string) =>
  confirmDialog({ title, text: 'This cannot be undone.', confirm: 'Delete', danger: true })

/** The loaded page with what was done to it since, the selection, and the one edit that is open. */
export function useRowEditing(source: Source, keyColumn: string, loaded = NO_ROWS) {
  // Remembers which loaded page the local copy was made from, so that the arrival of another one
  // can be noticed during render.
  const [changed, setChanged] = useState({ loaded, page: loaded })
  const [selection, setSelection] = useState<string[]>([])
  const [edit, setEdit] = useState<{ key: string; focusColumn: string } | 'bulk' | null>(null)
  const saving = useTask()
  const deleting = useTask()
  // A newly loaded page replaces the local copy and closes a row edit, whose row may be gone. The
  // bulk form stays open, as it works on the selection, and that outlives a change of page.
  if (changed.loaded !== loaded) {
    setChanged({ loaded, page: loaded })
    if (edit !== 'bulk') setEdit(null)
  }

  const isSaving = saving.isBusy || deleting.isBusy
  const keyOf = (row: TableRow) => String(row[keyColumn])
  const rowAddress = (key: string) => addressOf(source, `rows/${encodeURIComponent(key)}`)

  // A stored row is merged over the old one; null takes the row out and lowers the total by one,
  // not below 0. A key that isn't on the current page changes no row, yet its deletion still
  // counts in the total.
  function changeRow(key: string, stored: TableRow | null) {
    setChanged(({ loaded, page }) => {
      const rows = page.rows.flatMap(row =>
        keyOf(row) !== key ? [row] : stored ? [{ ...row, ...stored }] : [],
      )
      return { loaded, page: { rows, total: Math.max(0, page.total - (stored ? 0 : 1)) } }
    })
  }

  async function patchRow(key: string, values: Drafts) {
    changeRow(
      key,
      (await askServer<{ row: TableRow }>(rowAddress(key), { method: 'PATCH', body: { values } })).row,
    )
  }

  async function removeRow(key: string) {
    await askServer(rowAddress(key), { method: 'DELETE' })
    changeRow(key, null)
    select([key], false)
  }

  /** One after another; a failure stops none of the others, and all are told at the end. */
  async function forSelection(done: string, work: (key: string) => Promise<void>) {
    const failures: string[] = []
    // The loop walks the selection as it was when the action began, so removeRow may take keys out
    // of the state meanwhile without any being skipped.
    for (const key of selection)
      await work(key).catch(error => failures.push(`${keyColumn}=${key}: ${errorMessage(error)}`))
    // With 5 keys and 2 failures the message starts "Updated 3/5." and then quotes at most three
    // of the errors.
    if (failures.length > 0)
      throw new Error(
        `${done} ${selection.length - failures.length}/${selection.length}. ${failures.slice(0, 3).join(' · ')}`,
      )
  }

  function select(keys: string[], isSelected: boolean) {
    setSelection(former =>
      isSelected ? [...new Set([...former, ...keys])] : former.filter(key => !keys.includes(key)),
    )
  }

  // Refused during a save or delete, so the form being saved can't be closed or swapped. Otherwise
  // the errors of the former action are cleared before the edit changes.
  function open(next: typeof edit) {
    if (isSaving) return
    saving.setFault('')
    deleting.setFault('')
    setEdit(next)
  }

  return {
    page: changed.page,
    keyOf,
    selection,
    select,
    isSaving,
    editError: saving.fault,
    actionError: deleting.fault,
    rowEdit: edit === 'bulk' ? null : edit,
    isBulkOpen: edit === 'bulk',
    openRowEdit: (key: string, focusColumn: string) => open({ key, focusColumn }),
    openBulkEdit: () => open('bulk'),
    closeEdit: () => open(null),

    async saveRow(key: string, values: Drafts) {
      // With no values the edit closes without a request. After a failed save it stays open, so
      // the input can be corrected.
      if (Object.keys(values).length === 0 || (await saving.run(() => patchRow(key, values), 'Save failed')))
        setEdit(null)
    },

    async saveBulkEdit(values: Drafts) {
      const count = Object.keys(values).length
      if (count === 0) return saving.setFault('Set at least one field to apply to selected rows.')
      if (
        !(await confirmDialog({
          title: `Apply ${count} field(s) to ${selection.length} row(s)?`,
          confirm: 'Apply',
        }))
      )
        return
      // A partial failure keeps the form and the selection, and trying again sends the values to
      // all selected rows, including those already updated.
      if (
        !(await saving.run(() => forSelection('Updated', key => patchRow(key, values)), 'Bulk save failed'))
      )
        return
      setEdit(null)
      setSelection([])
    },

    async deleteRow(key: string) {
      if (await askBeforeDelete(`Delete row ${source.table}.${keyColumn} = ${key}?`))
        await deleting.run(() => removeRow(key), 'Delete failed')
      setEdit(null)
    },

    async deleteSelectedRows() {
      if (!(await askBeforeDelete(`Delete ${selection.length} selected row(s)?`))) return
      await deleting.run(() => forSelection('Deleted', removeRow), 'Bulk delete failed')
      setSelection([])
    },
  }
}
