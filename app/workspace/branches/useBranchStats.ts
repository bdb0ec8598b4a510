/*
 * Reads today's sales and the refused changes of all branches and turns them into two maps by
 * branch id. Each address is handed to `useServer` only while the list is watched and the viewer
 * may have that answer; otherwise it gets null.
 */
import { useServer } from '../../foundation/reading/useServer'

const SALES = '/api/v1/sales/today-all-branches'
const DEVICES = '/api/v1/sync/online-users-superadmin?include_offline_recent=1&recent_days=45&max_users=500'
/**
 * Twenty seconds, for both addresses.
 */
const OFTEN = { everyMs: 20_000 }

export interface BranchSales {
  total: number
  bills: number
  lastBillAt: string | null
}

interface Stats {
  sales: Map<number, BranchSales>
  /** Changes that the server refused, by branch. */
  errors: Map<number, number>
}

interface SalesAnswer {
  branches?: { branch_id: number; total_sales: number; bill_count: number; last_bill_at: string | null }[]
}
interface DevicesAnswer {
  outbox_pending_by_branch?: { branch_id: number; error_rows: number }[]
}

/** How the branches do today, while somebody looks at the list. */
export function useBranchStats(
  isWatched: boolean,
  { sees, isPlatformOwner }: { sees: boolean; isPlatformOwner: boolean },
): Stats {
  const sales = useServer<SalesAnswer>(isWatched && sees ? SALES : null, OFTEN).data
  const devices = useServer<DevicesAnswer>(isWatched && isPlatformOwner ? DEVICES : null, OFTEN).data
  // Ids become numbers so that a lookup by `branch.id` finds them, and a figure that is no number
  // counts as 0. Before an answer arrives, both maps are simply empty.
  return {
    sales: new Map(
      sales?.branches?.map(branch => [
        Number(branch.branch_id),
        {
          total: Number(branch.total_sales) || 0,
          bills: Number(branch.bill_count) || 0,
          lastBillAt: branch.last_bill_at,
        },
      ]),
    ),
    errors: new Map(
      devices?.outbox_pending_by_branch?.map(report => [
        Number(report.branch_id),
        Number(report.error_rows) || 0,
      ]),
    ),
  }
}
