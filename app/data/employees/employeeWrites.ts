import { validateWorkDaySettings } from '../../../common/payroll/workDay'
import type { EmployeeFields } from '../../../common/records/fields/employees'
import { Refusal } from '../../../common/refusal'
import { decidesApproval, ONLY_OWNERS_DECIDE } from '../../../common/staff/approvers'
import { cardCodeOf, generateEmployeeQrCode, hasCard } from '../../../common/staff/cardCodes'
import { isActiveEmployee } from '../../../common/staff/employees'
import { isFullRole } from '../../../common/staff/permissions'
import { getCurrentUserRole } from '../../auth/permissions'
import { callServer } from '../../foundation/api'
import { isLinked } from '../records/links'
import { type RecordRef, type Records, saveRecords } from '../records/saveRecords'
import { type Employee, employeeName } from './employees'
import { listOpenTimecards } from './payrollRows'

/** Four digits set his PIN, null takes it away, and nothing leaves it as it is. */
type NewPin = string | null | undefined

/** Both fields travel always: edits are folded into a create that still waits, where the later one must win. */
function sending(pin: NewPin) {
  if (pin === undefined) return {}
  if (pin !== null && !/^\d{4}$/.test(pin.trim())) throw new Refusal('Cashier PIN must be 4 digits')
  return { sendOnly: { pos_cashier_pin: pin?.trim() ?? null, clear_pos_cashier_pin: pin === null } }
}

function requireSoundWorkDay(fields: EmployeeFields): void {
  const fault = validateWorkDaySettings(fields)
  if (fault) throw new Refusal(fault)
}

/** The server goes by the same rule, but a refusal there would come after the form is closed. */
async function readDecider() {
  const mayDecide = isFullRole(await getCurrentUserRole())
  return (fields: EmployeeFields, pin: NewPin, stored?: Employee) => {
    const change = pin === undefined ? { ...fields } : { ...fields, pos_cashier_pin_hash: pin }
    if (!mayDecide && decidesApproval(stored ? 'update' : 'create', change, stored))
      throw new Refusal(ONLY_OWNERS_DECIDE)
  }
}

async function requireEmployee(records: Records, ref: RecordRef): Promise<Employee> {
  const employee = await records.get('employees', ref)
  if (!employee) throw new Refusal('Employee not found')
  return employee
}

export async function createEmployee(fields: EmployeeFields, pin?: string): Promise<Employee> {
  requireSoundWorkDay(fields)
  const requireDecider = await readDecider()
  requireDecider(fields, pin)
  const whole = { status: 'active', qr_code: generateEmployeeQrCode(), ...fields }
  return saveRecords(records => records.create('employees', whole, sending(pin)))
}

/** Nobody is deleted: whoever leaves gets the status "inactive". */
export async function updateEmployee(
  ref: RecordRef,
  changes: EmployeeFields,
  pin?: NewPin,
): Promise<Employee> {
  const requireDecider = await readDecider()
  const openCards = isActiveEmployee({ ...changes }) ? [] : await listOpenTimecards()
  return saveRecords(async records => {
    const stored = await requireEmployee(records, ref)
    requireDecider(changes, pin, stored)
    // Inactive people are on no time clock, so that nobody could end the shift.
    if (isActiveEmployee(stored) && openCards.some(card => isLinked(card, 'employee_id', stored)))
      throw new Refusal(`${employeeName(stored)} is clocked in. Clock out first, then switch to inactive.`)
    const touchesWorkDay = Object.keys(changes).some(name =>
      /_hours$|^break_|^ot_(enabled|mode)|_ot_after$/.test(name),
    )
    if (touchesWorkDay) requireSoundWorkDay({ ...stored, ...changes })
    const fields = pin === null ? { ...changes, pos_cashier_pin_hash: null } : changes
    return records.update('employees', stored, fields, sending(pin))
  })
}

/** For printing. What the server knows already is asked of it. */
export async function readCardCode(employee: Partial<Employee>): Promise<string | null> {
  if (!employee.qr_code_hash) return cardCodeOf(employee)
  const answer = await callServer<{ code: string }>(`/api/v1/employees/${employee.id}/card`, {
    fallback: 'The code of this card is kept on the server. Connect to the internet to print it.',
  })
  if (answer.ok) return answer.data.code
  throw new Refusal(answer.message)
}

/** Gives a code for the ID card unless there is one by now, perhaps from another window. */
export async function ensureEmployeeQrCode(ref: RecordRef): Promise<Employee> {
  const requireDecider = await readDecider()
  return saveRecords(async records => {
    const stored = await requireEmployee(records, ref)
    if (hasCard(stored)) return stored
    const code = { qr_code: generateEmployeeQrCode() }
    requireDecider(code, undefined, stored)
    return records.update('employees', stored, code)
  })
}
