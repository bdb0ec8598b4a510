/*
 * Draws one server log entry as a list item: a summary button, and below it the full details when
 * the row is open. The parent holds the open state, and the button only reports a click through
 * onToggle. fieldsOf lists the possible details in display order, and the row then drops those
 * with an empty value.
 */
import type { ReactNode } from 'react'
import type { LogLevel, ServerLogEntry } from '../../../../common/console/logs'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { State, type Tone } from '../../../ui/controls/State'
import { Code } from '../parts'

/**
 * DEBUG has no entry, so its lookup gives undefined and the level is shown without a tone.
 */
const LEVEL_TONES: Partial<Record<LogLevel, Tone>> = {
  CRITICAL: 'bad',
  ERROR: 'bad',
  WARNING: 'warn',
  INFO: 'info',
}

/**
 * Hands null or an empty text straight back instead of wrapping it. An element would count as a
 * value, and the row would show a label with nothing beside it.
 */
const mono = (text: string | null) => text && <span className="font-mono text-xs">{text}</span>

/**
 * An absent detail has to be falsy, since the caller filters on that. The single space keeps the
 * Message row for an empty message, and the test against null lets a time of 0 show as "0 ms".
 * Extra data without keys would print as a bare pair of braces, so it is left out.
 */
function fieldsOf(entry: ServerLogEntry): [label: string, value: ReactNode][] {
  const { endpoint, method, execution_time_ms, extra_data, stack_trace } = entry
  return [
    ['Message', entry.message || ' '],
    ['Logger', entry.logger_name],
    ['Endpoint', endpoint && `${method ?? ''} ${endpoint}`.trim()],
    ['Status', entry.status_code],
    ['Request ID', mono(entry.request_id)],
    ['User ID', entry.user_id],
    ['Username', entry.username],
    ['IP', entry.ip_address],
    ['Time', execution_time_ms !== null && `${execution_time_ms} ms`],
    ['User agent', mono(entry.user_agent)],
    [
      'Extra',
      Object.keys(extra_data ?? {}).length > 0 && (
        <Code key="extra">{JSON.stringify(extra_data, null, 2)}</Code>
      ),
    ],
    ['Stack trace', stack_trace && <Code key="stack">{stack_trace}</Code>],
  ]
}

export function ServerLogRow({
  entry,
  isOpen,
  onToggle,
}: {
  entry: ServerLogEntry
  isOpen: boolean
  onToggle: () => void
}) {
  // The double negation in the summary matters for status_code: a plain 0 && would make React
  // print the 0. The details are built only while the row is open.
  return (
    <li>
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex min-h-11 w-full flex-wrap items-center gap-x-2 gap-y-1 py-2 text-left"
        onClick={onToggle}
      >
        <State tone={LEVEL_TONES[entry.level]}>{entry.level}</State>
        <span title={entry.message} className="min-w-48 flex-1 truncate text-sm">
          {entry.message}
        </span>
        {(['endpoint', 'username', 'status_code'] as const).map(
          name =>
            !!entry[name] && (
              <State key={name}>
                <span className="block max-w-56 truncate">{entry[name]}</span>
              </State>
            ),
        )}
        <span className="text-xs text-muted tabular-nums">
          {formatApiDateTime(entry.created_at, { hour12: true })}
        </span>
      </button>
      {isOpen && (
        <dl className="grid grid-cols-1 gap-2 pb-4 text-sm">
          {fieldsOf(entry)
            .filter(([, value]) => value)
            .map(([label, value]) => (
              <div key={label} className="grid grid-cols-1 gap-x-3 sm:grid-cols-[100px_minmax(0,1fr)]">
                <dt className="text-muted">{label}</dt>
                <dd className="whitespace-pre-wrap [overflow-wrap:anywhere]">{value}</dd>
              </div>
            ))}
        </dl>
      )}
    </li>
  )
}
