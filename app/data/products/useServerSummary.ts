import { useEffect, useEffectEvent } from 'react'
import {
  normalizeProductsSummary,
  type ProductsSummary,
  type SummaryReply,
} from '../../../common/products/summary'
import { useAuth } from '../../auth/session'
import { useServer } from '../../foundation/reading/useServer'
import { PENDING_SALES } from '../../storage/database/schema'
import { followStored } from '../../storage/live/followStored'
import { useLive } from '../../storage/live/useLive'
import { hasUnsentChanges } from '../../storage/outbox/outbox'

/** Every sale of the branch changes the totals. */
const BETWEEN_ASKING_MS = 2_000

/** The server counts also what this device has not received yet. Null while it cannot be asked, or lacks a change. */
export function useServerSummary(isWanted: boolean): ProductsSummary | null {
  const { user } = useAuth()
  const isAllSent = useLive(['outbox', PENDING_SALES], hasUnsentChanges).data === false
  const branch = user?.branch_id ? `&branch_id=${user.branch_id}` : ''
  const path =
    isWanted && isAllSent && user ? `/api/v1/products/summary?business_id=${user.business_id}${branch}` : null
  const { data, error, reload } = useServer<SummaryReply | { has_permission: false }>(path)
  const askAgain = useEffectEvent(reload)
  useEffect(() => {
    return followStored(['products'], () => {
      askAgain()
      return new Promise(resolve => setTimeout(resolve, BETWEEN_ASKING_MS))
    })
  }, [])
  return error ? null : normalizeProductsSummary(data)
}
