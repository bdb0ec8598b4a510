import { isServerId } from '../../../common/records/ids'
import { nowIsoUtc } from '../../../common/time/time'
import type { Row } from '../../data/merge/overlay'
import type { WaitingLookup } from '../../data/merge/waiting'
import { recordKey } from '../../storage/database/records'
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

  const stored = await tx.getAllByIndex('tables', 'table', TABLE)
  for (const row of stored) if (Number(row.business_user_id) === member) tx.delete('tables', row.pk)
  for (const item of items) {
    const id = Number(item.id)
    tx.put('tables', {
      ...item,
      pk: recordKey(TABLE, id),
      table: TABLE,
      entity: TABLE,
      server_id: id,
      business_id: Number(business_id),
      business_user_id: member,
      updated_at,
      _local_updated_at: nowIsoUtc(),
    })
  }
}
