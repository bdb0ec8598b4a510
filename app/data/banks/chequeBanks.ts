import type { ChequeBankRow } from '../../../common/cheques/layout'
import type { SessionUser } from '../../auth/types'
import { callServer } from '../../foundation/api'
import { getMeta, setMeta } from '../../storage/database/meta'

/** The banks with this person's cheque layouts: the server's, else those that it sent last, else none. */
export async function loadChequeBankLayouts(
  user: Pick<SessionUser, 'id' | 'business_id'>,
): Promise<ChequeBankRow[]> {
  const key = `cheque-banks:${user.id}:${user.business_id ?? 'none'}`
  if (navigator.onLine) {
    const answer = await callServer<ChequeBankRow[]>('/api/v1/banks?active_only=false', {
      timeoutInMs: 5_000,
    })
    if (answer.ok && Array.isArray(answer.data)) {
      await setMeta(key, answer.data).catch(() => false)
      return answer.data
    }
  }
  const kept = await getMeta<ChequeBankRow[]>(key).catch(() => null)
  return Array.isArray(kept) ? kept : []
}
