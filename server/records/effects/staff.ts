/*
 * Guards what devices may store about employees: the user they are linked to, their card, and the
 * names they had before. The card code itself goes to the employee_cards table, while the record
 * takes the fields that sealCard returns. On creation the records come first, since a card row
 * needs their ids. On a change the link is checked first, then a new name is noted, and a change
 * that calls for a new card ends there.
 */
import { isServerId } from '../../../common/records/ids'
import type { RecordBase } from '../../../common/records/kinds'
import { needsNewCard } from '../../../common/staff/approvers'
import { cardCodeOf, hasCard, sealCard } from '../../../common/staff/cardCodes'
import { getEmployeeDisplayName } from '../../../common/staff/employees'
import { findMembership } from '../../accounts/people'
import { Refusal } from '../../http/refusal'
import type { RecordWriter } from '../write'
import { withDayChange } from './dayChanges'
import type { Effects, Fields } from './effects'

async function requireMember(records: RecordWriter, businessId: number, fields: Fields): Promise<void> {
  // A missing link gives NaN and null gives 0, so changes that leave the link alone or clear it
  // pass without a query.
  const userId = Number(fields.linked_user_id)
  if (userId && !(isServerId(userId) && (await findMembership(records, businessId, userId))))
    throw new Refusal(422, 'The linked user does not belong to this business.')
}

export const employees: Effects = {
  async create(records, rows) {
    for (const row of rows) await requireMember(records, row.business_id, row)
    const created = await records.createAll(rows.map(row => sealed(row)))
    // The records were created from sealed rows, so the code is read from the row as sent; both
    // lists must have the same order.
    for (const [at, employee] of created.entries())
      await keepCode(records, employee, cardCodeOf(rows[at] ?? {}))
    return created
  },
  async change(records, employee, changes, personId) {
    await requireMember(records, employee.business_id, changes)
    // Two devices may each give a missing code. The card may be printed already, so the first one stays.
    const { qr_code, qr_code_hash, ...sent } = changes
    const customer_name = getEmployeeDisplayName(employee)
    const others: Fields = { ...sent }
    if (customer_name !== getEmployeeDisplayName({ ...employee, ...sent }))
      others.renames = withDayChange(records, employee, employee.renames, personId, { customer_name })
    if (needsNewCard(employee, { ...employee, ...others })) {
      const { business_id, id } = employee
      // A row left behind could make the insert of the next code do nothing, because keepCode
      // skips conflicts.
      await records.query('delete from employee_cards where business_id = $1 and employee_id = $2', [
        business_id,
        id,
      ])
      // Returning here also drops a code that came with the same change.
      return { ...others, qr_code: null, qr_code_hash: null }
    }
    const code = cardCodeOf(changes)
    if (!code || hasCard(employee)) return others
    await keepCode(records, employee, code)
    return { ...others, ...sealCard(code) }
  },
}

function sealed<Row extends Fields>(row: Row): Row {
  const code = cardCodeOf(row)
  return code ? { ...row, ...sealCard(code) } : row
}

/** Only for whoever prints the card. */
async function keepCode(records: RecordWriter, { business_id, id }: RecordBase, code: string | null) {
  if (code)
    await records.query('insert into employee_cards values ($1, $2, $3) on conflict do nothing', [
      business_id,
      id,
      code,
    ])
}
