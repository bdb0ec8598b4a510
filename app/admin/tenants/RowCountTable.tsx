/*
 * Lists database tables with their row counts in the order given, using the title for both the
 * list and its count column.
 */
import { Table } from '../../ui/lists/Table'
import { formatWholeNumber } from '../console/format'

export function RowCountTable({
  title,
  counts,
}: {
  title: string
  /**
   * Names must be unique, since they serve as row keys.
   */
  counts: [table: string, count: number][]
}) {
  return (
    <Table
      label={title}
      rows={counts}
      getKey={([table]) => table}
      empty={{ title: 'No rows' }}
      columns={[
        { title: 'Table', cell: ([table]) => table },
        { title, cell: ([, count]) => formatWholeNumber(count), number: true },
      ]}
    />
  )
}
