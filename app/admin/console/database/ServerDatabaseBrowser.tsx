/*
 * Lets the owner pick a PostgreSQL database and a table in it, and hands both to TableView. The
 * requests form a chain: the list of databases settles which one is chosen, that choice asks for
 * its tables, and the table list settles which table is open. The view state lives here, is
 * changed through one merging function and is saved under the prefix. TableView is keyed by
 * database and table, so it mounts anew when either changes.
 */
import { useEffect, useState } from 'react'
import type { DatabaseEntry } from '../../../../common/console/tables'
import { getAPIConfig } from '../../../foundation/api'
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { Message } from '../../../ui/form/Message'
import { Note } from '../parts'
import { type Failure, useConsole, withQuery } from '../requests'
import { TableList } from './TableList'
import { TableView } from './TableView'
import { CONTAINER_DATABASE, chooseDatabase, pickedDatabase, savedView, type ViewProps } from './viewState'

const BRANCHES_PATH = '/api/v1/branches/admin/all-businesses-branches'

/**
 * A refusal by the server is told with its status, such as "HTTP 403 — " and the message, and a
 * 404 has words of its own. Other failures keep their message as it is.
 */
function describeListFailure({ failure, status, message }: Failure): string {
  if (failure !== 'refused') return message
  return status === 404 ? 'Database list unavailable (endpoint returned 404).' : `HTTP ${status} — ${message}`
}

/**
 * The physical name is added when it differs from the name: title "Main", name "main" and physical
 * "main_2" read "Main — main_2".
 */
const labelOf = ({ name, display_title, physical_database }: DatabaseEntry) =>
  `${display_title || name || '—'}${physical_database && physical_database !== name ? ` — ${physical_database}` : ''}`

export function ServerDatabaseBrowser({ prefix = '/api/v1/admin-db', isReplica = false }) {
  // The saved view is read once, on mounting. After that the state leads and the effect below
  // writes it back.
  const [view, setView] = useState(() => savedView(prefix).read())
  // Merges into the latest state, so two changes made before a redraw both hold.
  const change: ViewProps['change'] = changes => setView(former => ({ ...former, ...changes }))

  const databases = useConsole<{ databases: DatabaseEntry[] }>(`${prefix}/databases`, {
    failure: describeListFailure,
  })
  const listed = databases.data?.databases ?? []
  // Worked out on each render from the list, the database of this view and the one picked last, so
  // the view's own wish can differ from what is really open.
  const chosen = chooseDatabase(listed, view.pgDatabase, pickedDatabase.read())
  const pgDatabase = chosen?.name ?? ''
  // The path is null until the database list has settled, as the tables would otherwise be asked
  // for without knowing the database. A failed list settles it too, and the name is then empty.
  const tables = useConsole<{ tables: { name: string }[] }>(
    databases.isLoading ? null : withQuery(`${prefix}/tables`, { pg_database: pgDatabase }),
  )
  const names = tables.data?.tables.map(table => table.name) ?? []
  const branches =
    useConsole<{ branches: { id: number; branch_name?: string; branch_code?: string }[] }>(BRANCHES_PATH).data
      ?.branches ?? []

  // The offset and the sort column belong to the former table and are reset with it. Picking the
  // open table again changes nothing, so the user keeps his place.
  const pickTable = (activeTable: string) =>
    activeTable !== view.activeTable && change({ activeTable, skip: 0, orderBy: '' })
  // Sets state during rendering, which React answers by rendering again at once. It ends there
  // because the active table is then in the list. While the list is empty nothing is picked, so
  // the saved table survives loading.
  if (names[0] && !names.includes(view.activeTable)) pickTable(names[0])
  // Stays empty until the list confirms the active table, so TableView is not mounted for a table
  // this database does not have.
  const table = names.includes(view.activeTable) ? view.activeTable : ''

  useEffect(() => {
    // Until the list is there pgDatabase is empty, and writing it would wipe the saved choice.
    if (databases.isLoading) return
    // The database really chosen overrides the one in the view, so the next visit starts from what
    // was open.
    savedView(prefix).write({ ...view, pgDatabase, savedAt: Date.now() })
    // This memory takes no prefix, unlike the saved view, so a pick carries over to the browser of
    // another prefix. An empty name is not stored, which keeps the last pick when the list fails.
    if (pgDatabase) pickedDatabase.write(pgDatabase)
  }, [view, pgDatabase, prefix, databases.isLoading])

  return (
    <>
      {!databases.isLoading && (
        <div className="flex flex-wrap items-center gap-3 text-sm">
          <span className="text-muted">PostgreSQL database</span>
          {listed.length > 1 ? (
            <Select
              label="Select PostgreSQL database"
              hideLabel
              options={listed.map(one => ({
                value: one.name,
                label: `${labelOf(one)}${one.is_default ? ' (default)' : ''}`,
              }))}
              value={pgDatabase}
              onChange={pgDatabase => change({ pgDatabase, activeTable: '' })}
            />
          ) : (
            chosen && <strong className="font-semibold">{labelOf(chosen)}</strong>
          )}
          {!chosen && (
            <>
              <Message isFault>{databases.error ?? 'Could not load databases for the picker.'}</Message>
              <Button variant="quiet" onClick={databases.reload}>
                Retry
              </Button>
            </>
          )}
        </div>
      )}
      {!isReplica && pgDatabase === CONTAINER_DATABASE && (
        <Note>
          This is the PostgreSQL database <em>inside</em> the <code>tamblin-postgres</code> Docker container.
        </Note>
      )}
      {isReplica && (
        <p className="rounded-control bg-info-soft px-4 py-3 text-sm [overflow-wrap:anywhere]">
          <strong className="font-semibold">Replica database</strong>{' '}
          {`${getAPIConfig().baseURL}${prefix}/… → replica host`}
          <br />
          View only — use the <em>Database</em> tab to edit the primary.
        </p>
      )}
      <div className="grid grid-cols-1 items-start gap-4 xl:grid-cols-[208px_minmax(0,1fr)]">
        <TableList
          names={names}
          active={table}
          filter={view.tableFilter}
          loading={databases.isLoading ? 'Loading databases…' : tables.isLoading ? 'Loading tables…' : ''}
          error={tables.error}
          onFilter={tableFilter => change({ tableFilter })}
          onPick={pickTable}
        />
        {table && (
          <TableView
            key={`${pgDatabase} ${table}`}
            source={{ prefix, pgDatabase, table }}
            isReadOnly={isReplica || chosen?.read_only === true}
            branches={branches
              .map(({ id, branch_name, branch_code }) => ({
                value: String(id),
                label: `${branch_name || `Branch ${id}`}${branch_code ? ` (${branch_code})` : ''}`,
              }))
              .sort((a, b) => a.label.localeCompare(b.label))}
            view={view}
            change={change}
          />
        )}
      </div>
    </>
  )
}
