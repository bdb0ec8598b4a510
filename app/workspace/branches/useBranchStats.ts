import { useEffect, useState } from 'react'
import { callServer } from '../../foundation/api'

const EVERY_MS = 20_000

export interface BranchSales {
  total: number
  bills: number
  lastBillAt: string | null
}

interface Stats {
  /** Figures of another person or branch are never shown. */
  scope: string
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
  scope: string,
  { sees, isPlatformOwner }: { sees: boolean; isPlatformOwner: boolean },
): Stats | null {
  const [stats, setStats] = useState<Stats | null>(null)

  useEffect(() => {
    if (!isWatched || !navigator.onLine) return
    const end = new AbortController()
    const ask = <Answer>(path: string) => callServer<Answer>(path, { signal: end.signal })
    async function poll() {
      const [sales, devices] = await Promise.all([
        sees ? ask<SalesAnswer>('/api/v1/sales/today-all-branches') : null,
        isPlatformOwner ? ask<DevicesAnswer>(DEVICES) : null,
      ])
      if (end.signal.aborted || !(sales?.ok || devices?.ok)) return
      const branches = (sales?.ok && sales.data.branches) || []
      const reports = (devices?.ok && devices.data.outbox_pending_by_branch) || []
      setStats({
        scope,
        sales: new Map(
          branches.map(branch => [
            Number(branch.branch_id),
            {
              total: Number(branch.total_sales) || 0,
              bills: Number(branch.bill_count) || 0,
              lastBillAt: branch.last_bill_at,
            },
          ]),
        ),
        errors: new Map(reports.map(report => [Number(report.branch_id), Number(report.error_rows) || 0])),
      })
    }
    void poll()
    const timer = setInterval(poll, EVERY_MS)
    return () => {
      clearInterval(timer)
      end.abort()
    }
  }, [isWatched, scope, sees, isPlatformOwner])

  return stats?.scope === scope ? stats : null
}

const DEVICES = '/api/v1/sync/online-users-superadmin?include_offline_recent=1&recent_days=45&max_users=500'
