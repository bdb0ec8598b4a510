/*
 * Shows one database table as a card: its schema facts, the filters, the rows with their editing,
 * the pager and the column order. Data comes in two steps, since the schema is read first and the
 * address for the rows is built from it and the view. The loaded page then passes through
 * useRowEditing, and what is drawn is that hook's copy, so saved and deleted rows show without a
 * new request. Paging, sorting, search and zoom live in the view of the parent and go back to it
 * through change.
 */
import { useMemo, useState } from 'react'
import type { TableSchema } from '../../../../common/console/tables'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { refresh } from '../../../ui/controls/icons'
import type { Option } from '../../../ui/controls/Select'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { Head, Note, Pager } from '../parts'
import { describeStatus, useConsole } from '../requests'
import { BulkEditDrawer } from './BulkEditDrawer'
import { ColumnOrderPanel } from './ColumnOrderPanel'
import { orderColumns } from './cells'
import { RowGrid } from './RowGrid'
import { addressOf, type RowsPage, type Source, useRowEditing } from './useRowEditing'
import { Filters, Zoom } from './ViewControls'
import { savedColumnOrder, type ViewProps } from './viewState'

interface Props extends ViewProps {
  source: Source
  isReadOnly: boolean
  branches: Option<string>[]
}

export function TableView({ source, isReadOnly, branches, view, change }: Props) {
  const [isOrdering, setOrdering] = useState(false)
  // The initializer runs once per mount, so the setting stays bound to the table given first.
  // Whoever shows another table here has to mount the component anew, or the order of the former
  // table would be read and overwritten.
  const [order] = useState(() => savedColumnOrder(source.prefix, source.pgDatabase, source.table))
  const schemaReading = useConsole<TableSchema>(addressOf(source, 'schema'), {
    failure: answer => `Schema ${describeStatus(answer)}`,
  })
  const schema = schemaReading.data
  const storedOrder = order.use()
  // Empty until the schema has arrived; from then on the stored names lead and columns they don't
  // mention still follow.
  const columns = useMemo(() => orderColumns(schema?.columns ?? [], storedOrder), [schema, storedOrder])

  // The view may name a sort column that this table lacks. Such a name counts as none: with
  // "created_at" remembered and no such column here, orderBy becomes '' and the schema's
  // order_column is sent instead. The Filters below get the same corrected value, so their choice
  // agrees with the request.
  const orderBy = columns.some(column => column.name === view.orderBy) ? view.orderBy : ''
  // The branch is sent just for tables that have a branch_id, so one chosen earlier does not
  // narrow a table where its control isn't even drawn.
  const keys = {
    skip: view.skip,
    limit: view.pageSize,
    order_dir: view.orderDir,
    order_by: orderBy || schema?.order_column,
    search: view.search,
    branch_id: schema?.has_branch_id ? view.branchId : '',
  }
  // Null while the schema is unknown, because the sort column and the branch key depend on it. The
  // path is also the key of the RowGrid below, so another page, sort or filter mounts a fresh grid
  // and drops whatever state the old one held.
  const path = schema ? addressOf(source, 'rows', keys) : null
  const reading = useConsole<RowsPage>(path)
  const error = schemaReading.error ?? reading.error
  const isLoading = schemaReading.isLoading || reading.isLoading
  // On an error the hook gets undefined and falls back to its empty page, so no rows from before
  // the failure can be edited. Without a primary key the key column is ''.
  const editing = useRowEditing(source, schema?.primary_key ?? '', error ? undefined : reading.data)
  const { rows, total } = editing.page
  // Ordering and editing a row exclude each other. Setting state during render makes React render
  // again at once, and as isOrdering is then false the condition cannot repeat itself.
  if (isOrdering && editing.rowEdit) setOrdering(false)

  return (
    <div className="ui-card grid grid-cols-1 gap-3">
      <Head
        title={source.table}
        end={
          <>
            <Zoom view={view} change={change} />
            <Button
              variant="quiet"
              size="sm"
              aria-pressed={isOrdering}
              disabled={!schema || editing.isSaving}
              onClick={() => {
                // The open edit must go first: with a row edit still there, the check during
                // render would close the order panel as soon as it opened. closeEdit does nothing
                // while a save runs, which is why the button is disabled then.
                editing.closeEdit()
                setOrdering(!isOrdering)
              }}
            >
              Column order
            </Button>
            <Button
              variant="quiet"
              size="sm"
              disabled={isLoading}
              onClick={schema ? reading.reload : schemaReading.reload}
            >
              <Icon of={refresh} size={14} /> Refresh
            </Button>
          </>
        }
      >
        {schema && (
          <>
            {schema.primary_key ? (
              <State>PK: {schema.primary_key}</State>
            ) : (
              <State tone="warn">no PK · read only</State>
            )}
            <State>{total.toLocaleString()} rows</State>
            {keys.order_by && <State>↓ {keys.order_by}</State>}
            {isReadOnly && <State tone="info">read-only</State>}
          </>
        )}
      </Head>
      {isOrdering && schema && (
        <ColumnOrderPanel
          names={columns.map(column => column.name)}
          onOrder={order.write}
          onReset={() => order.write(orderColumns(schema.columns).map(column => column.name))}
          onDone={() => setOrdering(false)}
        />
      )}
      <Filters
        view={{ ...view, orderBy }}
        change={change}
        schema={schema}
        columns={columns}
        branches={branches}
        reload={reading.reload}
      />
      {editing.selection.length > 0 && (
        <fieldset disabled={editing.isSaving} className="flex flex-wrap items-center gap-2 text-sm">
          <strong className="mr-2 font-semibold">{editing.selection.length} selected</strong>
          <Button variant="quiet" size="sm" onClick={editing.openBulkEdit}>
            Edit selected
          </Button>
          <Button variant="danger" size="sm" onClick={editing.deleteSelectedRows}>
            Delete selected
          </Button>
          <Button variant="ghost" size="sm" onClick={() => editing.select(editing.selection, false)}>
            Clear
          </Button>
        </fieldset>
      )}
      <Message isFault>{editing.actionError}</Message>
      <Message isFault>{error && `Load failed: ${error}`}</Message>
      <Note>
        {isLoading ? 'Loading rows…' : !error && rows.length === 0 && 'No rows match these filters.'}
      </Note>
      {schema && rows.length > 0 && (
        <RowGrid
          key={path}
          schema={schema}
          columns={columns}
          zoom={view.zoom}
          isReadOnly={isReadOnly}
          editing={editing}
        />
      )}
      {total > 0 && (
        <Pager
          countsPages
          skip={view.skip}
          size={view.pageSize}
          total={total}
          onSkip={skip => change({ skip })}
        />
      )}
      {editing.isBulkOpen && (
        <BulkEditDrawer
          table={source.table}
          columns={columns.filter(column => column.writable)}
          editing={editing}
        />
      )}
    </div>
  )
}
