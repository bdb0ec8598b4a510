/*
 * Runs the scan for rows that the server may lack, the push of chosen rows and the pull from the
 * server, and holds what the page shows of them. All three go through `run`, which lets one of
 * them work at a time, passes failures to `onFault` and puts the closing words into `progress`. A
 * scan fills the list of candidates and ticks some of them beforehand; a push takes the rows that
 * succeeded out of that same list.
 */
import { useRef, useState } from 'react'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { runIntegrityCheck } from '../../../sync/integrity/integrityCheck'
import { requireServer } from '../maintenance'
import { saveJson } from '../saveJson'
import { isPreselected, type RecoverCandidate } from './candidates'
import { type RecoverPushResult, recoverCandidates } from './recover'
import { dropReplacedCloses } from './replacedCloses'
import { dropReplacedMovements } from './replacedMovements'
import { findRecoverCandidates, type RecoverScan } from './scan'
import { COUNT_COMPARE_TABLES } from './tableCounts'

type Work = 'scanning' | 'pushing' | 'pulling'
export type Recovery = ReturnType<typeof useRecovery>

/** Lives with the page, so that a look at a table in between costs no scan. */
export function useRecovery(onFault: (fault: string) => void, onChanged: () => unknown) {
  const [filter, setFilter] = useState({ beforeDate: '', onlyUnsynced: false })
  const [work, setWork] = useState<Work | null>(null)
  const [progress, setProgress] = useState('')
  const [scan, setScan] = useState<RecoverScan | null>(null)
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set())
  const [lastPush, setLastPush] = useState<RecoverPushResult | null>(null)
  // A ref changes at once, whereas state waits for the next render. A second press before that
  // render would otherwise start the work twice.
  const isRunning = useRef(false)
  // Worked out from the list on each render, so a ticked key whose candidate has gone no longer
  // counts.
  const selected = scan?.candidates.filter(({ pk }) => ticked.has(pk)) ?? []

  /** `steps` give what to say at their end. */
  async function run(name: Work, steps: () => Promise<string>) {
    if (isRunning.current) return
    isRunning.current = true
    setWork(name)
    onFault('')
    // After a failure there is no outcome, so the progress text is emptied and only the fault
    // remains.
    const outcome = await steps().catch(error => onFault(errorMessage(error)))
    setProgress(outcome ?? '')
    setWork(null)
    isRunning.current = false
    // This is reached after a failed push or pull as well, since part of the work may have been
    // done by then.
    if (name !== 'scanning') onChanged()
  }

  function show(next: RecoverScan) {
    setScan(next)
    // Each new list starts from the preselected rows. Ticks set by hand do not outlast a scan or a
    // push.
    setTicked(new Set(next.candidates.filter(isPreselected).map(({ pk }) => pk)))
  }

  const startScan = () =>
    run('scanning', async () => {
      // Stands before the resets, so that a rejection here leaves the former scan and push result
      // on the page.
      await requireServer('You must be online to compare with the server.')
      setLastPush(null)
      setProgress('Starting scan…')
      // An empty date field means no limit and is handed on as null.
      const beforeDate = filter.beforeDate || null
      const found = await findRecoverCandidates({ ...filter, beforeDate, onProgress: setProgress })
      show(found)
      const total = found.candidates.length
      // Neither of these two faults is thrown: the candidates that were found stay on show and the
      // closing text still follows.
      if (found.count_compare_error)
        onFault(`The row counts could not be compared: ${found.count_compare_error}`)
      if (found.unchecked > 0)
        onFault(`The server could not be asked about ${found.unchecked} row(s). Please scan again.`)
      if (total > 0) return `Found ${total} row(s) on this device that may be missing on the server.`
      // With 0 found and 3 unchecked it would be wrong to say that nothing is missing, so the text
      // stays empty beside the fault.
      return found.unchecked > 0 ? '' : 'No missing rows found for this filter.'
    })

  const pull = () =>
    run('pulling', async () => {
      await requireServer('You must be online to pull from the server.')
      setProgress('Comparing fingerprints and repairing local DB from server…')
      const { checked, reason, errors, repaired, mismatched, matched } = await runIntegrityCheck({
        tables: [...COUNT_COMPARE_TABLES, 'sale_payments'],
        isWhole: true,
      })
      // The last error is named first, then the reason for not checking.
      if (!checked) return `Integrity skipped: ${errors.at(-1)?.error ?? reason ?? 'unknown'}`
      // Both clean-ups wait for the integrity check and run one after the other. Their counts go
      // into the repaired rows: 5 repaired and 2 dropped read as 7.
      const dropped = (await dropReplacedMovements()) + (await dropReplacedCloses())
      showToast('Pull from server finished.', { type: 'success' })
      return `Server → device: ${repaired + dropped} row(s) repaired; ${mismatched.length} table(s) mismatched; matched ${matched.length}.`
    })

  const recover = (chosen: readonly RecoverCandidate[]) =>
    run('pushing', async () => {
      setProgress('Queuing…')
      const result = await recoverCandidates(chosen, setProgress)
      const { queued, applied, errors } = result
      setLastPush(result)
      // Rows with an error stay in the list for another try: of 5 chosen with 1 error, 4 leave it.
      const done = new Set(chosen.map(({ pk }) => pk))
      for (const { pk } of errors) done.delete(pk)
      if (scan) show({ ...scan, candidates: scan.candidates.filter(({ pk }) => !done.has(pk)) })
      if (done.size > 0) showToast(`Recovered ${done.size} to outbox / server.`, { type: 'success' })
      return `Queued ${queued}. Push applied: ${applied}; errors: ${errors.length}.`
    })

  function exportSelected() {
    // The date is that of the scan, not of the filter, which may have been changed since. Each
    // row's content moves to `data`, beside the candidate's other fields.
    const file = {
      exported_at: new Date().toISOString(),
      before_date: scan?.before_date ?? null,
      count: selected.length,
      note: 'Device rows missing on server (or no server_id)',
      rows: selected.map(({ row, ...candidate }) => ({ ...candidate, data: row })),
    }
    // Runs outside `run`, so it is not held up by other work and has to report its own failure.
    saveJson(file, `tavro-device-recover-${Date.now()}.json`).catch(error => onFault(errorMessage(error)))
  }

  return {
    ...{ filter, setFilter, work, progress, setProgress, scan, ticked, setTicked, selected, lastPush },
    ...{ startScan, pull, recover, exportSelected },
  }
}
