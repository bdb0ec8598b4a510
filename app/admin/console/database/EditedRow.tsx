/*
 * Draws one table row as editable fields, with a second row under it for the error and the
 * buttons. Changes gather in local drafts laid over the row's own values, and saving passes the
 * changed ones to the shared editing object. While mounted it also holds a layer, so that Escape
 * cancels the edit.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { TableColumn, TableRow } from '../../../../common/console/tables'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { openLayer } from '../../../ui/layers/layers'
import { CellEditor } from './CellEditor'
import type { Drafts, RowEditing } from './useRowEditing'

interface Props {
  row: TableRow
  columns: TableColumn[]
  keyColumn: string
  editing: RowEditing
}

/** A row as fields, with its buttons under it. Only what was touched is sent. */
export function EditedRow({ row, columns, keyColumn, editing }: Props) {
  // A field shows its draft whenever the key exists, even if the draft is null. Otherwise an
  // emptied field would jump back to the row's value.
  const [drafts, setDrafts] = useState<Drafts>({})
  const fields = useRef<HTMLTableRowElement>(null)
  const { isSaving, closeEdit } = editing
  const key = editing.keyOf(row)
  // Gives -1 when no column was named or the clicked one is not writable.
  const clicked = columns.findIndex(column => column.writable && column.name === editing.rowEdit?.focusColumn)

  // The effect below runs once, yet Escape must call the closeEdit of the latest render.
  const close = useEffectEvent(closeEdit)
  useEffect(() => openLayer({ onEscape: () => close() }), [])
  useLayoutEffect(() => {
    // The row begins with an empty cell under the checkbox column, so column 2 sits in cell 3.
    // Without a clicked column the whole row is searched and its first enabled field gets the
    // focus.
    const place = clicked < 0 ? fields.current : fields.current?.cells[clicked + 1]
    const field = place?.querySelector<HTMLElement>(':is(input, textarea, button):enabled')
    field?.focus()
    if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select()
  }, [clicked])

  // A draft equal to the row's value is dropped, so text typed back to what it was is not sent.
  const save = () =>
    editing.saveRow(
      key,
      Object.fromEntries(Object.entries(drafts).filter(([name, value]) => value !== row[name])),
    )

  return (
    <>
      <tr ref={fields} className="align-top">
        <td />
        {columns.map(column => (
          <td key={column.name} className={column.writable ? 'min-w-56' : 'min-w-28'}>
            <CellEditor
              column={column}
              value={Object.hasOwn(drafts, column.name) ? drafts[column.name] : row[column.name]}
              disabled={isSaving || !column.writable}
              onChange={value => setDrafts({ ...drafts, [column.name]: value })}
            />
          </td>
        ))}
      </tr>
      <tr>
        <td colSpan={columns.length + 1}>
          <fieldset
            disabled={isSaving}
            className="sticky left-5 flex w-fit max-w-[85cqw] flex-wrap items-center gap-2 whitespace-normal py-1"
          >
            <span className="text-muted">{`Editing ${keyColumn}=${key} · Esc to cancel`}</span>
            <Message isFault>{editing.editError}</Message>
            <Button variant="danger" size="sm" onClick={() => editing.deleteRow(key)}>
              Delete
            </Button>
            <Button variant="quiet" size="sm" onClick={closeEdit}>
              Cancel
            </Button>
            <Button size="sm" onClick={save}>
              {isSaving ? 'Saving…' : 'Save'}
            </Button>
          </fieldset>
        </td>
      </tr>
    </>
  )
}
