import { cardCodeOf } from '../../../common/staff/cardCodes'
import { findMembership } from '../../accounts/people'
import { Refusal } from '../../http/refusal'
import type { RecordWriter } from '../write'
import type { Effects, Fields, Place } from './effects'
import { findAlike } from './find'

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

async function timecardsOfDay(records: RecordWriter, { employee_id, work_date }: Fields, place: Place) {
  return findAlike(records, 'timecards', place, { employee_id, work_date })
}
const isOpen = (card: Fields) => !card.clock_out && card.status !== 'clocked_out'

/** Several a day are normal, but only one of them is open: two tills may have clocked the same person in. */
export const timecards: Effects = {
  async find(records, data, place) {
    const cards = await timecardsOfDay(records, data, place)
    return cards.find(isOpen) ?? cards.at(-1)
  },
  async findTwin(records, data, place) {
    if (!isOpen(data)) return undefined
    return (await timecardsOfDay(records, data, place)).find(isOpen)
  },
  change(_records, card, changes) {
    // Clocked out on two devices: the earlier time stands. An edit by a person names the pay settings, if only as null.
    const isClockOut = changes.clock_out && card.clock_out && !('payroll_settings' in changes)
    return isClockOut && String(changes.clock_out) > String(card.clock_out) ? null : changes
  },
}
