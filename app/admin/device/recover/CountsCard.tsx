/*
 * Puts the row counts of a scan into a table, device beside server, with the ids found on one side
 * only folded away below. Each row carries its own status and errors, so one failed table doesn't
 * hide the others. The closing hint depends on both parts of the scan: it points to the candidate
 * list if there is one, and otherwise explains why ids were found but nothing can be selected.
 */
import { Card } from '../../../ui/controls/Card'
import { State } from '../../../ui/controls/State'
import { type Column, Table } from '../../../ui/lists/Table'
import type { RecoverScan } from './scan'
import type { TableCountRow } from './tableCounts'

/**
 * Limits the ids that are printed, not those that are counted: a table with 120 ids shows 120 in
 * brackets, then the first 80 and an ellipsis.
 */
const MOST_IDS_SHOWN = 80
/**
 * The tone and the wording for each status. A row's own error text replaces the wording, but the
 * tone still comes from here.
 */
const STATES = {
  ok: ['good', 'Match'],
  local_more: ['warn', 'Device has more'],
  server_more: ['warn', 'Server has more'],
  mismatch: ['warn', 'Fingerprint differs'],
  error: ['bad', 'Error'],
} as const

/**
 * A dash stands for a count that is null, so that it can't be read as zero. A delta of 3 shows as
 * +3, -2 as it is, and 0 as 0. The table name gets its window only if there is one, as in "sales
 * 30d".
 */
const COLUMNS: Column<TableCountRow>[] = [
  { title: 'Table', cell: ({ table, window_days }) => (window_days ? `${table} ${window_days}d` : table) },
  { title: 'Offline', number: true, cell: row => row.local_count ?? '—' },
  { title: 'Server', number: true, cell: row => row.server_count ?? '—' },
  { title: 'Delta', number: true, cell: ({ delta }) => (delta && delta > 0 ? `+${delta}` : (delta ?? '—')) },
  {
    title: 'Only on device',
    number: true,
    // After a failed id scan the length of the list says nothing about the table, so a dash is
    // shown in place of a number.
    cell: row => (row.id_scan_error ? '—' : row.missing_on_server_ids.length),
  },
  {
    title: 'Only on server',
    number: true,
    cell: row => (row.id_scan_error ? '—' : row.missing_on_device_ids.length),
  },
  {
    title: 'Status',
    cell: ({ status, error }) => <State tone={STATES[status][0]}>{error ?? STATES[status][1]}</State>,
  },
]

export function CountsCard({ scan: { table_counts: rows, candidates } }: { scan: RecoverScan }) {
  return (
    <Card title="Server vs offline row counts">
      <div className="grid grid-cols-1 gap-3 text-sm">
        <p className="text-muted">
          Same integrity window as sync (sales / sale_items / stock_movements = last 30 days). Delta = offline
          − server. Missing IDs are listed when counts or fingerprints differ.
        </p>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
        <div tabIndex={0} className="overflow-x-auto whitespace-nowrap">
          <Table
            label="Row counts"
            columns={COLUMNS}
            rows={rows}
            getKey={row => row.table}
            empty={{ title: '' }}
          />
        </div>
        <Ids title="IDs only on this device (missing on server)" rows={rows} side="missing_on_server_ids" />
        <Ids
          title="IDs only on server (missing on this device) — use Pull"
          rows={rows}
          side="missing_on_device_ids"
        />
        {candidates.length > 0 ? (
          <p>
            {candidates.length} device-only row(s) are listed below — select and tap <b>Review & recover</b>{' '}
            to sync them to the server.
          </p>
        ) : (
          rows.some(row => row.missing_on_server_ids.length > 0) && (
            <p>
              Count found device-only IDs, but no local rows could be loaded for recover. Try Clear date
              filter and Scan again.
            </p>
          )
        )}
      </div>
    </Card>
  )
}

interface IdsProps {
  title: string
  rows: readonly TableCountRow[]
  side: 'missing_on_server_ids' | 'missing_on_device_ids'
}

/**
 * One function serves both directions, with side naming the list to read. Tables without ids on
 * that side are left out.
 */
function Ids({ title, rows, side }: IdsProps) {
  const listed = rows.filter(row => row[side].length > 0)
  // Without this an empty fold would stand under its title.
  if (listed.length === 0) return null
  return (
    <details>
      <summary className="cursor-pointer py-1">{title}</summary>
      {listed.map(({ table, [side]: ids }) => (
        <p key={table} className="mt-1 text-muted tabular-nums">
          {table} ({ids.length < 500 ? ids.length : '500+'}): {ids.slice(0, MOST_IDS_SHOWN).join(', ')}
          {ids.length > MOST_IDS_SHOWN && '…'}
        </p>
      ))}
    </details>
  )
}
