import { cardCodeOf } from '../../../common/staff/cardCodes'
import { findMembership } from '../../accounts/people'
import { Refusal } from '../../http/refusal'
import type { RecordWriter } from '../write'
import type { Effects, Fields } from './effects'

async function requireMember(records: RecordWriter, businessId: number, fields: Fields): Promise<void> {
  const userId = Number(fields.linked_user_id)
  if (userId && !(await findMembership(records, businessId, userId)))
    throw new Refusal(422, 'The linked user does not belong to this business.')
}

export const employees: Effects = {
  async create(records, rows) {
    for (const row of rows) await requireMember(records, row.business_id, row)
    return records.createAll(rows)
  },
  async change(records, employee, changes) {
    await requireMember(records, employee.business_id, changes)
    // Two devices may each give a missing code. The card may be printed already, so the first one stays.
    const { qr_code, ...others } = changes
    return cardCodeOf(employee) ? others : changes
  },
}
