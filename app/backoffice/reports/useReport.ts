import { useEffect, useState } from 'react'
import type { Days } from '../../../common/reports/period'
import {
  closeReport,
  REPORT_ITEM_KINDS,
  REPORT_KINDS,
  readReport,
  readReportItems,
} from '../../data/reports/readReport'
import { useLive } from '../../storage/live/useLive'
import { useDebounced } from '../../ui/form/useDebounced'

/** Somebody who steps through the days does not wait for each of them. */
const SETTLE_MS = 220
/** Every read takes in the whole period: however many sales arrive, they cost one a second. */
const REST_MS = 1_000

/** The last answer stays on the screen until the next one is there, unless it is about another subject. */
export function useKept<Data>(data: Data | undefined, subject = ''): Data | undefined {
  const [kept, setKept] = useState({ data, subject })
  if (data !== undefined && data !== kept.data) setKept({ data, subject })
  return data ?? (kept.subject === subject ? kept.data : undefined)
}

/** The figures of a period, and a little later its items. Both follow the sales of every till. */
export function useReport(days: Days) {
  const wanted = `${days.start}|${days.end}`
  const asked = useDebounced(wanted, SETTLE_MS)
  const [start = '', end = ''] = asked.split('|')
  const reading = useLive(REPORT_KINDS, () => readReport({ start, end }), asked, REST_MS)
  const report = useKept(reading.data)
  const shown = report && `${report.days.start}|${report.days.end}`
  const lines = useLive(
    REPORT_ITEM_KINDS,
    async () => reading.data && readReportItems(reading.data),
    reading.data?.source,
    REST_MS,
  )
  const items = useKept(lines.data, shown)
  useEffect(() => closeReport, [])
  return {
    report,
    items,
    isStale: shown !== wanted,
    fault: reading.error ?? lines.error,
    reload: reading.forms.onRetry,
  }
}
