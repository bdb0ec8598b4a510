import { isServerId } from '../../../common/records/ids'
import type { Row } from '../../data/merge/overlay'
import type { WaitingLookup } from '../../data/merge/waiting'
import { storeGrants } from '../../data/staff/grants'
import type { WriteTransaction } from '../../storage/database/writeTogether'

const TABLE = 'user_permissions'

/** Rights of a person come as one set: a right that is missing in it was withdrawn. */
export async function replaceGrants(
  tx: WriteTransaction,
  { business_user_id, items, business_id, updated_at }: Row,
  waiting: WaitingLookup,
): Promise<void> {
  const member = Number(business_user_id)
  if (!isServerId(member) || !Array.isArray(items)) return
  const { fields } = waiting(TABLE, { id: member }, { items })
  if ('items' in fields) return
  await storeGrants(tx, { business_user_id: member, business_id: Number(business_id), updated_at }, items)
}
