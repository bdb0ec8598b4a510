import type { BillListQuestion } from '../../../common/reports/billLists'
import type { Days } from '../../../common/reports/period'
import { getBusinessTimeZone } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { openOfflineDB } from '../../storage/database/connection'
import { askWorker } from './dbWorker'

// A year's bills stay in the worker: only sums and the rows on the screen come over.

export const REPORT_KINDS = ['sales', 'exchange_tokens', 'expenses', 'customers', 'users'] as const
export const REPORT_ITEM_KINDS = ['sale_items', 'categories'] as const

export type Report = Awaited<ReturnType<typeof readReport>>

let readings = 0

/** The figures of the signed-in branch. `source` names the very rows that they were made of. */
export async function readReport({ start, end }: Days) {
  // The page makes and upgrades the database; the worker only reads it.
  const [{ branch_id }] = await Promise.all([getCurrentUserContext(), openOfflineDB()])
  const source = {
    days: { start, end },
    branchId: Number(branch_id),
    zone: getBusinessTimeZone(),
    reading: ++readings,
  }
  return { ...(await askWorker('reportFigures', source)), source }
}

export const readReportItems = ({ source }: Report) => askWorker('reportItems', source)

export const readReportBills = ({ source }: Report, question: BillListQuestion) =>
  askWorker('reportBills', { source, question })

/** Gives the memory back that the period's bills take. */
export const closeReport = () => void askWorker('closeReport', {}).catch(() => {})
