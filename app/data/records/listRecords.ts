import type { Kind } from '../../../common/records/kinds'
import { getCurrentUserContext } from '../../auth/scope'
import type { StoredOf } from './recordOf'
import { readShopRows } from './shopRows'

export type { RecordOf } from './recordOf'

/** The signed-in shop's records of one kind, without deleted ones, in no order. Not for kinds that grow daily. */
export async function listRecords<K extends Kind>(kind: K): Promise<StoredOf<K>[]> {
  return readShopRows(kind, await getCurrentUserContext())
}
