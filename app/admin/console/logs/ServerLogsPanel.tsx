/*
 * Shows the server log with its counts, worker status, filters, paging and cleanup. The parent
 * owns the filters: a control calls change, which sends a new set up through onFilters, and the
 * returned props give the path of the next request. Three polled readings supply the list, the
 * level counts and the worker status, and reload asks for them together. Local state covers only
 * the opened row and the running cleanup.
 */
import { useState } from 'react'
import {
  CRASH_MESSAGE,
  type LogStats,
  type ServerLogEntry,
  type WorkerStatus,
} from '../../../../common/console/logs'
import { counted } from '../../../../common/text/counted'
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { Dot, State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { useDebounced } from '../../../ui/form/useDebounced'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { Head, Note, Pager, Tile, Tiles } from '../parts'
import { askServer, describeStatus, useConsole, withQuery } from '../requests'
import { LEVEL_OPTIONS, type LogFilters, RANGE_OPTIONS } from './logFilters'
import { ServerLogRow } from './ServerLogRow'

const LOG_PAGE_SIZE = 50
const POLLED = { everyMs: 20_000 }
/**
 * Used for both the question and the request. The cleanup button spells out 30 in its title and
 * its label, so a change here has to be made there too.
 */
const KEPT_DAYS = 30

interface Props {
  filters: LogFilters
  onFilters: (filters: LogFilters) => void
  onDenied: () => void
}

export function ServerLogsPanel({ filters, onFilters, onDenied }: Props) {
  const { level, hours, skip } = filters
  // The field shows filters.search at once, while the request uses this trimmed copy, delayed by
  // 200 ms so that typing does not send a request for each letter.
  const search = useDebounced(filters.search.trim(), 200)
  // Holds one id, so opening a row closes the one that was open before.
  const [openedId, setOpenedId] = useState<number | null>(null)
  const cleaning = useTask()

  const isErrors = level === 'ERROR+CRITICAL'
  // The combined errors choice is expressed by the path, which ends in "errors", and ALL means no
  // restriction. Neither is a real level, so the level key is left blank for both. WARNING, for
  // example, keeps the plain path and is sent as the level.
  const keys = { skip, limit: LOG_PAGE_SIZE, search, level: isErrors || level === 'ALL' ? '' : level }
  const list = useConsole<{ logs: ServerLogEntry[]; total: number }>(
    withQuery(`/api/v1/logs/${isErrors ? 'errors' : ''}`, keys),
    {
      ...POLLED,
      sinceHours: hours,
      failure(answer) {
        // A refusal is reported to the parent and still described, so the list also gets an error
        // text.
        if (answer.status === 403) onDenied()
        return describeStatus(answer)
      },
    },
  )
  const stats = useConsole<LogStats>(`/api/v1/logs/stats?hours=${hours}`, POLLED)
  const workers = useConsole<WorkerStatus>(`/api/v1/logs/workers?hours=${hours}`, POLLED)
  const { logs = [], total = 0 } = list.data ?? {}
  const counts = stats.data?.by_level ?? {}

  function change(changes: Partial<LogFilters>) {
    // The changes are spread last, so a skip among them wins over the reset. At skip 100, choosing
    // 72 hours goes back to 0, while the pager's skip of 50 is kept. The base is the filters of
    // this render, so two calls in one handler would lose the first; put related changes in one
    // call, as the crash button does.
    onFilters({ ...filters, skip: 0, ...changes })
    if (changes.level) setOpenedId(null)
  }

  function reload() {
    for (const reading of [list, stats, workers]) reading.reload()
  }

  async function cleanUp() {
    const title = `Delete all logs older than ${KEPT_DAYS} days? This cannot be undone.`
    // Nothing is deleted unless the dialog is confirmed. The question stays outside the task, so
    // the button is not busy while it waits for an answer.
    if (!(await confirmDialog({ title, confirm: 'Delete', danger: true }))) return
    await cleaning.run(async () => {
      const { deleted_count } = await askServer<{ deleted_count: number }>(
        `/api/v1/logs/cleanup?days=${KEPT_DAYS}`,
        { method: 'DELETE' },
      )
      // Runs only after the deletion has succeeded, since a failure in askServer leaves the task
      // before this point. The dialog after it is not awaited, so the task does not last until
      // someone closes it.
      reload()
      void confirmDialog({ title: `Deleted ${deleted_count} log rows.`, cancel: null })
    })
  }

  // The pager also stays when the total has shrunk to one page but skip is above 0. With 40 rows
  // left and skip at 50 the list is empty, and the pager is the way back.
  return (
    <>
      <Tiles>
        <Tile label="Errors" tone="bad" value={counts.ERROR ?? 0} />
        <Tile label="Critical" tone="bad" value={counts.CRITICAL ?? 0} />
        <Tile label="Warnings" tone="warn" value={counts.WARNING ?? 0} />
        <Tile label="Total (window)" tone="info" value={stats.data?.total_logs ?? '—'} />
      </Tiles>
      <Workers
        status={workers.data}
        hours={hours}
        onShowCrashes={() => change({ level: 'CRITICAL', search: CRASH_MESSAGE })}
      />
      <div className="ui-card">
        <div className="grid grid-cols-1 gap-3">
          <form
            className="flex flex-wrap items-center gap-2"
            onSubmit={event => {
              // Without this the browser would submit the form itself and load the page anew.
              event.preventDefault()
              // An empty change keeps the filters and only returns to the first page.
              change({})
              reload()
            }}
          >
            <Select
              label="Log level"
              hideLabel
              className="w-76 max-sm:w-full"
              options={LEVEL_OPTIONS}
              value={level}
              onChange={level => change({ level })}
            />
            <Select
              label="Log time range"
              hideLabel
              className="w-38 max-sm:w-full"
              options={RANGE_OPTIONS}
              value={hours}
              onChange={hours => change({ hours })}
            />
            <SearchField
              label="Search logs"
              placeholder="Search message, endpoint, username…"
              className="min-w-56 flex-1"
              value={filters.search}
              onChange={search => change({ search })}
            />
            <Button type="submit">Apply</Button>
            <Button
              variant="danger"
              title="Delete logs older than 30 days"
              busy={cleaning.isBusy}
              onClick={cleanUp}
            >
              Clean &gt;30d
            </Button>
          </form>
          <Message isFault>{cleaning.fault && `Cleanup failed: ${cleaning.fault}`}</Message>
          <Message isFault>{list.error && `Failed to load: ${list.error}`}</Message>
          <Note>
            {list.isLoading
              ? 'Loading…'
              : !list.error && logs.length === 0 && 'No errors in this window. Quiet skies.'}
          </Note>
          <ul className="divide-y divide-line empty:hidden">
            {logs.map(entry => (
              <ServerLogRow
                key={entry.id}
                entry={entry}
                isOpen={entry.id === openedId}
                onToggle={() => setOpenedId(entry.id === openedId ? null : entry.id)}
              />
            ))}
          </ul>
          {(total > LOG_PAGE_SIZE || (skip > 0 && total > 0)) && (
            <Pager skip={skip} size={LOG_PAGE_SIZE} total={total} onSkip={skip => change({ skip })} />
          )}
        </div>
      </div>
    </>
  )
}

function Workers({
  status,
  hours,
  onShowCrashes,
}: {
  status?: WorkerStatus
  hours: number
  onShowCrashes: () => void
}) {
  // Before the first answer status is undefined: the dot is good, the note says that it is
  // loading, and the state label is left out.
  const tone = status?.crash_count ? 'bad' : 'good'
  return (
    <div className="ui-card">
      <Head
        title="Server processes"
        lead={<Dot tone={tone} />}
        end={
          <Button variant="quiet" size="sm" onClick={onShowCrashes}>
            Show crashes
          </Button>
        }
      >
        <Note>
          {status
            ? `${counted(status.configured_workers, 'worker')} · ${status.crash_count} crash(es) in last ${hours}h`
            : 'Loading worker status…'}
        </Note>
        {status && (
          <State tone={tone}>{status.healthy ? 'No crashes in window' : 'Worker crash detected'}</State>
        )}
      </Head>
    </div>
  )
}
