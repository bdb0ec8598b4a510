/*
 * Shows a table of server processes as they were when the panel asked for them, sorted for the
 * gauge it was opened from. The view picks both the heading and the sort order in the request, and
 * the answer supplies the rows, their source and the time they were taken. Until it arrives the
 * notes say that sampling is going on; an error or an empty list has its own line.
 */
import type { ProcessRow, ProcessSnapshot } from '../../../../common/console/health'
import { counted } from '../../../../common/text/counted'
import { IconButton } from '../../../ui/controls/IconButton'
import { close } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { type Column, Table } from '../../../ui/lists/Table'
import { dotted, formatPercent } from '../format'
import { Head, Note } from '../parts'
import { useConsole } from '../requests'

/**
 * The keys double as the ProcessView type, so a view added here is accepted as a prop at once. It
 * would ask for the memory order unless the path below is told otherwise.
 */
const TITLES = {
  CPU: 'Processes using CPU',
  RAM: 'Processes using RAM',
  Swap: 'Memory / swap pressure (by RSS)',
}
export type ProcessView = keyof typeof TITLES

export function ProcessSnapshotPanel({ view, onClose }: { view: ProcessView; onClose: () => void }) {
  // RAM and Swap both ask for the memory order and so share one address; between them just the
  // heading differs. The sample length is repeated in the waiting note below, so change the two
  // together.
  const path = `/api/v1/logs/system-metrics/processes?sort=${view === 'CPU' ? 'cpu' : 'memory'}&sample=0.35`
  const { data, error, isLoading } = useConsole<ProcessSnapshot>(path, { failure: 'Process snapshot failed' })
  const rows = data?.rows ?? []
  // Built inside the component because the "#" cell needs the current rows: it looks up the row
  // object itself and adds 1, which gives its place in the order the server sent.
  const columns: Column<ProcessRow>[] = [
    { title: '#', cell: row => rows.indexOf(row) + 1 },
    { title: 'PID', cell: row => row.pid },
    {
      title: 'Process',
      // The narrow cell cuts long text off, so the title carries the whole command line, or the
      // name where there is none. A command line equal to the name isn't shown twice.
      cell: ({ name, cmdline }) => (
        <span title={cmdline || name} className="block max-w-20 truncate">
          {name} {cmdline !== name && <span className="text-muted">{cmdline}</span>}
        </span>
      ),
    },
    { title: 'User', cell: row => row.user || '—' },
    {
      title: 'CPU%',
      number: true,
      // The limit applies to the unrounded number: 89.96 reads "90.0%" but is not yet marked.
      cell: row => (
        <span className={row.cpu_percent >= 90 ? 'text-bad' : ''}>{formatPercent(row.cpu_percent, 1)}</span>
      ),
    },
    { title: 'RAM%', number: true, cell: row => formatPercent(row.memory_percent, 1) },
    { title: 'RSS', number: true, cell: row => row.rss_human },
  ]
  return (
    <div className="grid grid-cols-1 gap-1 border-t border-line pt-3">
      <Head title={TITLES[view]} end={<IconButton name="Close" icon={close} size="sm" onClick={onClose} />} />
      <Note>
        {isLoading && 'Sampling CPU for ~0.35s…'}
        {data &&
          dotted(
            'Frozen snapshot',
            counted(rows.length, 'process', 'processes'),
            data.source,
            data.generated_at.replace('T', ' ').replace('Z', ' UTC'),
          )}
      </Note>
      <Note>{data?.note}</Note>
      <Message isFault>{error}</Message>
      <Note>
        {isLoading
          ? 'Capturing process list at click time…'
          : data && rows.length === 0 && 'No processes returned in this snapshot.'}
      </Note>
      {rows.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
        <div tabIndex={0} className="isolate -mx-4 max-h-80 overflow-auto text-xs">
          <Table
            label={TITLES[view]}
            columns={columns}
            rows={rows}
            getKey={row => row.pid}
            empty={{ title: '' }}
          />
        </div>
      )}
    </div>
  )
}
