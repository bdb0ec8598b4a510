/*
 * Draws a page of table rows as a grid in which a click on a cell turns its row into an EditedRow.
 * Selection, the open edit and the row keys come from the editing object, and the grid itself
 * holds just the growing window of drawn rows. Checkboxes, edit buttons and cell clicks work when
 * the view is not read-only and the table has a primary key.
 */
import { type MouseEvent, memo } from 'react'
import type { TableColumn, TableRow, TableSchema } from '../../../../common/console/tables'
import { classes } from '../../../ui/classes'
import { IconButton } from '../../../ui/controls/IconButton'
import { edit } from '../../../ui/controls/icons'
import { useGrowingWindow } from '../../../ui/lists/useGrowingWindow'
import { dotted } from '../format'
import { formatDbTimeValue, PRIORITY_COLUMNS, textOf } from './cells'
import { EditedRow } from './EditedRow'
import type { RowEditing } from './useRowEditing'

interface Props {
  schema: TableSchema
  /**
   * Should stay the same array while nothing changed, because Cells compares its props by identity
   * and a fresh array would draw all cells again.
   */
  columns: TableColumn[]
  zoom: number
  isReadOnly: boolean
  editing: RowEditing
}

const highlight = (column: TableColumn) => PRIORITY_COLUMNS.includes(column.name) && 'text-accent-ink'

export function RowGrid({ schema, columns, zoom, isReadOnly, editing }: Props) {
  const { page, keyOf, selection, select, rowEdit, isSaving } = editing
  // Starts with 50 rows and grows by 100, with the empty last row as its marker, so that a large
  // page is not drawn in one go. Another schema starts the window anew.
  const list = useGrowingWindow({ items: page.rows, initialCount: 50, step: 100, resetKey: schema })
  // An edit finds its row by the primary key, so a table without one can be viewed but not
  // changed. The same flag adds the leading checkbox column.
  const isEditable = !isReadOnly && schema.primary_key !== ''
  const hint = isReadOnly
    ? 'Read-only replica view'
    : isEditable
      ? 'Click a cell to edit in place'
      : 'Table has no primary key — read only'
  // Taken from the whole page and not from the drawn rows, so the box in the header also selects
  // rows further down that are not drawn yet.
  const keys = page.rows.map(keyOf)

  // One handler on the row serves its cells, each of which carries its name in data-column. The
  // checkbox and the edit button carry none, so a click on them does not open the row through
  // here.
  function openCell({ target }: MouseEvent, key: string) {
    const column = target instanceof HTMLElement ? target.dataset.column : undefined
    if (isEditable && column !== undefined) editing.openRowEdit(key, column)
  }

  return (
    <div
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
      tabIndex={0}
      className="@container isolate max-h-[65vh] overflow-auto rounded-control border border-line"
    >
      <table
        aria-label={schema.table}
        className="ui-table whitespace-nowrap text-xs [&_td]:py-1"
        style={{ zoom }}
      >
        <thead>
          <tr>
            {isEditable && (
              <th scope="col">
                <input
                  type="checkbox"
                  className="ui-check"
                  aria-label="Select all on page"
                  disabled={isSaving}
                  checked={keys.every(key => selection.includes(key))}
                  onChange={event => select(keys, event.target.checked)}
                />
              </th>
            )}
            {columns.map(column => (
              <th
                key={column.name}
                scope="col"
                title={dotted(column.type, column.nullable && 'nullable')}
                className={classes(highlight(column))}
              >
                {column.name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {page.rows.slice(0, list.shown).map((row, index) => {
            // Without a primary key the index serves as the React key. It cannot lead to an edit,
            // as such a table is not editable.
            const key = schema.primary_key ? keyOf(row) : String(index)
            if (rowEdit?.key === key)
              return (
                <EditedRow
                  key={key}
                  row={row}
                  columns={columns}
                  keyColumn={schema.primary_key}
                  editing={editing}
                />
              )
            return (
              <tr
                key={key}
                title={hint}
                className={classes('h-9', isEditable && 'cursor-pointer hover:bg-raised')}
                onClick={event => openCell(event, key)}
              >
                {isEditable && (
                  <td>
                    <span className="flex items-center gap-1">
                      <input
                        type="checkbox"
                        className="ui-check"
                        aria-label={`Select row ${key}`}
                        disabled={isSaving}
                        checked={selection.includes(key)}
                        onChange={event => select([key], event.target.checked)}
                      />
                      <IconButton
                        name={`Edit row ${key}`}
                        icon={edit}
                        iconSize={14}
                        size="sm"
                        onClick={() => editing.openRowEdit(key, '')}
                      />
                    </span>
                  </td>
                )}
                <Cells row={row} columns={columns} />
              </tr>
            )
          })}
          {list.hasMore && (
            <tr>
              <td ref={list.marker} colSpan={columns.length + 1} />
            </tr>
          )}
        </tbody>
      </table>
    </div>
  )
}

/** A page may have tens of thousands of them, and a tick must not draw them anew. */
const Cells = memo(({ row, columns }: { row: TableRow; columns: TableColumn[] }) =>
  columns.map(column => {
    // A column missing from the row is treated like null and reads NULL.
    const value = row[column.name] ?? null
    const raw = value === null ? 'NULL' : textOf(value)
    // Empty unless the column holds a time that can be shown, and then the raw text takes its
    // place in the cell.
    const time = formatDbTimeValue(column.type, value)
    // Null has to be tested first, since typeof null is 'object' too. The booleans are compared
    // strictly, so 0 or an empty text gets no colour of its own.
    const look =
      value === null
        ? 'text-muted italic'
        : value === true
          ? 'text-good'
          : value === false
            ? 'text-bad'
            : typeof value === 'object'
              ? 'font-mono'
              : highlight(column)
    // The cell draws at most 200 characters of raw text to keep long values cheap, while its title
    // holds the full text, and for a time both forms.
    return (
      <td
        key={column.name}
        data-column={column.name}
        title={time ? `${time}\nRaw: ${raw}` : raw}
        className={classes('max-w-64 truncate', look)}
      >
        {time || raw.slice(0, 200)}
      </td>
    )
  }),
)
