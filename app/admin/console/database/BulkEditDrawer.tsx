/*
 * Lets the user set the same values in all selected rows at once. Each column has a toggle, and a
 * ticked one opens a CellEditor whose value goes into the drafts. Saving hands the drafts to the
 * shared editing object, which also supplies the selection, the busy flag and the error shown in
 * the footer.
 */
import { useState } from 'react'
import type { TableColumn } from '../../../../common/console/tables'
import { Button } from '../../../ui/controls/Button'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Message } from '../../../ui/form/Message'
import { Sheet } from '../../../ui/layers/Sheet'
import { dotted } from '../format'
import { Note } from '../parts'
import { CellEditor } from './CellEditor'
import type { Drafts, RowEditing } from './useRowEditing'

export function BulkEditDrawer({
  table,
  columns,
  editing,
}: {
  table: string
  columns: TableColumn[]
  editing: RowEditing
}) {
  // The presence of a key is the tick itself, so a column that is not ticked has no entry and is
  // left out of what is saved.
  const [drafts, setDrafts] = useState<Drafts>({})
  const { selection, isSaving, closeEdit } = editing

  // A ticked column starts at null: ticking "note" and typing nothing applies { note: null }.
  // Unticking throws away what was typed, so ticking again starts from null once more.
  function tick(name: string, isTicked: boolean) {
    const { [name]: former, ...others } = drafts
    setDrafts(isTicked ? { ...others, [name]: null } : others)
  }

  return (
    <Sheet
      title={`Edit ${selection.length} rows`}
      busy={isSaving}
      onClose={closeEdit}
      footer={
        <div className="grid w-full grid-cols-1 gap-2">
          <Message isFault>{editing.editError}</Message>
          <div className="flex justify-end gap-2">
            <Button variant="quiet" disabled={isSaving} onClick={closeEdit}>
              Cancel
            </Button>
            <Button disabled={isSaving} onClick={() => editing.saveBulkEdit(drafts)}>
              {isSaving ? 'Saving…' : `Apply to ${selection.length} rows`}
            </Button>
          </div>
        </div>
      }
    >
      <div className="grid grid-cols-1 gap-2">
        <Note>{table} · only ticked fields are applied to every selected row</Note>
        {columns.map(column => {
          const { name, type, nullable } = column
          // Asks for the key and not for the value, because null is a valid draft and would
          // otherwise look unticked.
          const isTicked = Object.hasOwn(drafts, name)
          return (
            <div key={name} className="grid grid-cols-1 gap-1">
              <ToggleRow
                label={`Update ${name}`}
                help={dotted(type, nullable && 'null ok')}
                checked={isTicked}
                disabled={isSaving}
                onChange={next => tick(name, next)}
              />
              {isTicked && (
                <CellEditor
                  isRoomy
                  column={column}
                  value={drafts[name]}
                  disabled={isSaving}
                  onChange={value => setDrafts({ ...drafts, [name]: value })}
                />
              )}
            </div>
          )
        })}
      </div>
    </Sheet>
  )
}
