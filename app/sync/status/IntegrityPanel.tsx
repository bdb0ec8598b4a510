/*
 * Draws the state of `integrityStore` in a sheet: whether a check runs, its log lines, and the
 * counts of its result. It starts nothing by itself; the button calls `onRun`, and whatever the
 * check writes to the store comes back here as a new rendering. Since the panel keeps no state,
 * closing it neither stops a check nor loses the log.
 */
import { useStore } from 'zustand'
import { formatApiTimeShort } from '../../../common/time/dateDisplay'
import { Button } from '../../ui/controls/Button'
import { State, type Tone } from '../../ui/controls/State'
import { Sheet } from '../../ui/layers/Sheet'
import { type IntegrityLogLine, type IntegrityResult, integrityStore } from '../integrity/integrityCheck'

/**
 * A tag that is not listed gives undefined, and its label is drawn without a tone.
 */
const TONES: Partial<Record<IntegrityLogLine['tag'], Tone>> = { ERR: 'bad', CHECK: 'warn', APPLIED: 'good' }

/** How the comparison with the server goes, and what it found. */
export function IntegrityPanel({ onRun, onClose }: { onRun: () => void; onClose: () => void }) {
  const { isRunning, log, result } = useStore(integrityStore)
  return (
    <Sheet
      title="Integrity verify v2"
      onClose={onClose}
      footer={
        <Button busy={isRunning} onClick={onRun}>
          {isRunning ? 'Running…' : 'Run again'}
        </Button>
      }
    >
      <div className="grid gap-4">
        <p className="text-muted">
          {isRunning ? 'Running… 7d digests → stream → ACK' : 'Long-press Live · 7d · adaptive batch'}
        </p>
        {result && <Summary result={result} />}
        {log.length === 0 && <p className="text-muted">{isRunning ? 'Starting…' : 'No log yet'}</p>}
        <ol className="grid gap-2" aria-label="Integrity API log">
          {log.map(({ tag, text, at }) => (
            <li key={at + text} className="flex items-baseline gap-2">
              <span className="w-18 shrink-0">
                <State tone={TONES[tag]}>{tag}</State>
              </span>
              <span className="min-w-0 flex-1 wrap-anywhere">{text}</span>
              <time className="text-xs text-muted tabular-nums">{formatApiTimeShort(at)}</time>
            </li>
          ))}
        </ol>
      </div>
    </Sheet>
  )
}

/**
 * Matches, differences and errors are lists, of which the length is shown, while `repaired` is a
 * number already. The warning tone of "diff" depends on the differences alone: with 3 found and 3
 * repaired it reads "diff 3" and "fixed 3" and keeps its tone. Zero differences or errors are
 * shown too, but without a tone; the transport appears only if the result names one.
 */
function Summary({ result }: { result: IntegrityResult }) {
  const { matched, mismatched, repaired, errors, transport } = result
  return (
    <div className="flex flex-wrap gap-2">
      <State tone="good">ok {matched.length}</State>
      <State tone={mismatched.length > 0 ? 'warn' : undefined}>diff {mismatched.length}</State>
      <State>fixed {repaired}</State>
      <State tone={errors.length > 0 ? 'bad' : undefined}>err {errors.length}</State>
      {transport && <State>{transport}</State>}
    </div>
  )
}
