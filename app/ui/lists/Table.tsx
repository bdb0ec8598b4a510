/*
 * Draws rows under typed columns, or a `ListNotice` when there are no rows. `useGrowingWindow`
 * decides how many rows are drawn, and an empty last row carries the marker that it watches. The
 * status and the texts for an empty list matter only while `rows` is empty.
 */
import type { ReactNode } from 'react'
import { classes } from '../classes'
import { type ListForms, ListNotice } from './ListNotice'
import { useGrowingWindow } from './useGrowingWindow'

export interface Column<Row> {
  title: ReactNode
  /**
   * With `onOpen` set, the first column's result is placed inside a button, so it should hold no
   * button or link of its own.
   */
  cell: (row: Row) => ReactNode
  /** Figures: tabular and right-aligned. */
  number?: boolean
  /** Left out on phones. */
  wide?: boolean
  /**
   * Goes on the body cells only; the heading does not get it.
   */
  className?: string
}

interface TableProps<Row> extends ListForms {
  /** Spoken name of the table. */
  label: string
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  getKey: (row: Row) => string | number
  /** Opens a row; the first column then is its button. */
  onOpen?: (row: Row) => void
  resetKey?: unknown
}

export function Table<Row>(props: TableProps<Row>) {
  const { label, columns, rows, getKey, onOpen, resetKey, ...forms } = props
  // Called before the return for an empty list, because React needs the same hooks in the same
  // order at each render. With 450 rows the table draws 100, then 300, then 450.
  const list = useGrowingWindow({ items: rows, initialCount: 100, step: 200, resetKey })
  if (rows.length === 0) return <ListNotice {...forms} />

  const cellClass = (column: Column<Row>) =>
    classes(column.number && 'ui-table__number', column.wide && 'max-sm:hidden')
  return (
    <table className="ui-table" aria-label={label}>
      <thead>
        <tr>
          {columns.map((column, index) => (
            <th key={index.toString()} scope="col" className={cellClass(column)}>
              {column.title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.slice(0, list.shown).map(row => (
          <tr key={getKey(row)}>
            {columns.map((column, index) => (
              <td key={index.toString()} className={classes(cellClass(column), column.className)}>
                {onOpen && index === 0 ? (
                  <button type="button" className="ui-table__open" onClick={() => onOpen(row)}>
                    {column.cell(row)}
                  </button>
                ) : (
                  column.cell(row)
                )}
              </td>
            ))}
          </tr>
        ))}
        {list.hasMore && (
          <tr>
            <td ref={list.marker} colSpan={columns.length} />
          </tr>
        )}
      </tbody>
    </table>
  )
}
