import { posPageToApiBody } from '../../common/sale/posPageSettings'
import type { Queries } from '../database/database'
import { type RecordRow, toRecord } from '../records/read'

/** The settings of a branch in one record; each person's receipt method there in one of his own. */
export const keyOf = (branchId: number, personId?: number) =>
  ['pos-page', branchId, personId].filter(Boolean).join(':')

export async function findSettings(queries: Queries, businessId: number, key: string) {
  const [row] = await queries.query<RecordRow>(
    'select * from general_settings where business_id = $1 and local_id = $2',
    [businessId, key],
  )
  return row && toRecord<'general_settings'>(row)
}

export const readBranchSwitches = async (queries: Queries, businessId: number, branchId: number) =>
  posPageToApiBody(await findSettings(queries, businessId, keyOf(branchId)))
