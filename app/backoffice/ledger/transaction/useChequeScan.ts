/*
 * Runs a cheque scan for the given intent and feeds its results into the entry's review. Photos
 * are dispatched as the scan hands them over, the readings follow when it finishes, and a toast
 * then sums up outcome, time, tokens and cost. The abort signal ties all this to the life of the
 * effect.
 */
import { useEffect } from 'react'
import type { ScanUsage } from '../../../../common/ledger/chequeScan'
import { formatQuantity, formatRupees, sumOf } from '../../../../common/money'
import { type ChequeScanIntent, type PhotoReading, scanCheques } from '../../../data/banks/scanCheques'
import { showToast } from '../../../foundation/events'
import type { Action } from './entry/reduceEntry'
import { describeReadings } from './entry/scan'

/**
 * Rupees for one US dollar, a fixed rate: a scan reported at 0.02 dollars is shown as 7 rupees.
 */
const SCAN_COST_LKR_PER_USD = 350

/** Has the photos read once; closing the dialog ends it. */
export function useChequeScan(intent: ChequeScanIntent | undefined, dispatch: (action: Action) => void) {
  // Depends on the identity of the intent. A caller that builds a new object on each render would
  // abort the running scan and start another every time.
  useEffect(() => {
    if (!intent) return
    const closing = new AbortController()
    const { signal } = closing
    const startedAt = performance.now()
    const showPhotos = (photos: string[]) => dispatch({ do: 'review', step: { do: 'showPhotos', photos } })
    void scanCheques(intent, signal, showPhotos).then(readings => {
      // A scan may still resolve after the abort; its readings must then neither reach the entry
      // nor raise a toast.
      if (signal.aborted) return
      dispatch({ do: 'review', step: { do: 'takeReadings', readings } })
      announce(readings, performance.now() - startedAt)
    })
    return () => closing.abort()
  }, [intent, dispatch])
}

function announce(readings: readonly PhotoReading[], elapsedMs: number) {
  const { message, isIncomplete } = describeReadings(readings)
  const headline = isIncomplete ? 'Cheque scan needs attention' : 'Cheque scan complete'
  const figures = [`Scan time ${(elapsedMs / 1000).toFixed(1)} s`, ...describeUsage(readings)].join(' · ')
  showToast(`${headline}. ${message} ${figures}`, {
    type: isIncomplete ? 'warning' : 'success',
    duration: 7500,
  })
}

/**
 * Photos without usage are skipped. If 2 of 3 report it, the sums cover those 2 and the label says
 * so; if none do, the toast shows the time alone.
 */
function describeUsage(readings: readonly PhotoReading[]): string[] {
  const reported = readings.flatMap(({ usage }) => usage ?? [])
  if (reported.length === 0) return []
  const sum = (figure: keyof ScanUsage) => sumOf(reported, usage => usage[figure] ?? 0)
  const count = (figure: keyof ScanUsage) => formatQuantity(sum(figure))
  const tokens = `${count('total_tokens')} tokens (${count('input_tokens')} in, ${count('output_tokens')} out)`
  const cost = sum('estimated_cost_usd') * SCAN_COST_LKR_PER_USD
  const label = reported.length < readings.length ? 'Estimated cost for reported scans' : 'Estimated cost'
  return cost > 0 ? [tokens, `${label} ${formatRupees(cost)}`] : [tokens]
}
