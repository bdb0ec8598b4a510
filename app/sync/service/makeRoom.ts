import type { SessionUser } from '../../auth/types'
import { getMeta, setMeta } from '../../storage/database/meta'
import { clearSentData } from '../../storage/upkeep/clearing'

const KEY = 'sync:active_scope'

interface ActiveScope {
  user_id: number
  business_id: number | null
}

/**
 * Before a device is used for another business, the data of the former one go. What was not sent yet stays, and goes
 * out when somebody of that business signs in again. Colleagues who share a till share its data.
 */
export async function makeRoomFor({ id: user_id, business_id }: SessionUser): Promise<void> {
  const former = await getMeta<Partial<ActiveScope>>(KEY, {}, { strict: true })
  if (former.user_id === user_id && former.business_id === business_id) return
  const isOfOther = former.user_id !== undefined && former.user_id !== user_id
  if (isOfOther && former.business_id !== business_id) await clearSentData()
  await setMeta(KEY, { user_id, business_id })
}
