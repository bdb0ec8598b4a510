import { readCents, toRupees } from '../../../common/money'
import type { CashRegisterFields } from '../../../common/records/fields/registers'
import { Refusal } from '../../../common/refusal'
import { getEmployeeDisplayName } from '../../../common/staff/employees'
import { readNumber } from '../../../common/text/numbers'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, getCurrentUserName, type UserContext } from '../../auth/scope'
import { canUseRegisterOnThisDevice, getPosDeviceInfo } from '../../foundation/device'
import { serverIdOf } from '../../storage/database/records'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { createRecord } from '../records/createRecord'
import { readShopRows } from '../records/shopRows'
import { getSelectedCashierId, setSelectedCashierFromSession } from '../selectedCashier'
import { isOwnerOrAdmin } from './currentSession'
import { openRegistersOf } from './openRegisters'
import { changeRegister, readOpenRegister } from './saveRegister'
import { type CashCount, type RegisterSession, readTillCashier, type StoredRegister } from './session'

export interface Opening {
  /** In rupees. */
  openingCash: number
  notes?: string
  count?: CashCount
  /** The user whose drawer it is; without it the cashier's at this till. */
  cashierId?: number | null
  /** Somebody has counted a float for it: given in its place, a register that is open already would swallow the count. */
  isNew?: boolean
}

const MOST_OWN_REGISTERS = 2

/** Opens the cashier's register, or gives the one that is open already. Throws a `Refusal` with the sentence to show. */
export async function openRegister(opening: Opening): Promise<RegisterSession> {
  const context = await getCurrentUserContext()
  if (!context.business_id || !context.branch_id) throw new Refusal('Select a business and branch')
  const holder = await readHolder(opening.cashierId ?? null, context)
  // Read and written in one transaction: two presses, or two windows, open one drawer.
  const register = await writeTogether<RegisterSession>(
    ['tables', 'outbox'],
    async tx => {
      const open = await readOpen(tx, context)
      const own = open.find(({ employee_id, cashier_id }) =>
        holder.signedInEmployee
          ? Number(employee_id) === holder.signedInEmployee
          : Number(cashier_id) === holder.cashierId,
      )
      if (own && !opening.isNew) return takeOver(tx, own, holder.isPrivileged)
      const isOwners = holder.isPrivileged && !holder.signedInEmployee && holder.cashierId === context.user_id
      if (own && !isOwners) throw new Refusal(describeOpen(own))
      if (isOwners) {
        // Cashiers open theirs under the same account.
        const ofUser = open.filter(
          ({ opened_by, employee_id }) => Number(opened_by) === context.user_id && !employee_id,
        )
        if (ofUser.length >= MOST_OWN_REGISTERS) {
          const open = ofUser.map(nameOpen).join(' and ')
          throw new Refusal(
            `You already have 2 open registers for this branch: ${open}. Please close one first.`,
          )
        }
      }
      return createRecord(tx, 'cash_registers', newRegister(opening, holder, context), context)
    },
    { durability: 'strict', failure: 'Register save aborted' },
  )
  setSelectedCashierFromSession(register, context.branch_id)
  return register
}

const nameOpen = ({ register_number, opened_at }: RegisterSession) =>
  `${register_number} open${opened_at ? ` since ${formatApiDateTime(opened_at)}` : ''}`

const describeOpen = (register: RegisterSession) =>
  `${register.employee_name || 'This cashier'} has register ${nameOpen(register)}. Use it, or close it first.`

async function readOpen(tx: WriteTransaction, context: UserContext) {
  const key = ['cash_registers', Number(context.branch_id)]
  const rows = await tx.getAllByIndex<StoredRegister>('tables', 'table_branch', key)
  return openRegistersOf(rows, context)
}

async function takeOver(tx: WriteTransaction, register: StoredRegister, isOwnerOrAdmin: boolean) {
  const use = canUseRegisterOnThisDevice(register, { isOwnerOrAdmin })
  if (!use.ok) throw new Refusal(use.message)
  if (register.opened_device_id?.trim()) return register
  return changeRegister(tx, register, getPosDeviceInfo())
}

/**
 * A register that names no device belongs to the first one that uses it. An owner, who may use any, takes none away from
 * its cashier.
 */
export async function stampRegisterOpenedDeviceIfMissing(
  register: RegisterSession,
): Promise<RegisterSession> {
  if (register.opened_device_id?.trim() || (register.employee_id && (await isOwnerOrAdmin()))) return register
  const stamped = await writeTogether(['tables', 'outbox'], async tx => {
    const stored = await readOpenRegister(tx, register)
    return stored && takeOver(tx, stored, true)
  })
  return stamped ?? register
}

interface Holder {
  cashierId: number | null
  employeeId: number | null
  name: string | null
  /** Staff who signed in with a PIN have the drawer of their own. */
  signedInEmployee: number | null
  isPrivileged: boolean
}

async function readHolder(given: number | null, context: UserContext): Promise<Holder> {
  const isPrivileged = await isOwnerOrAdmin()
  const cashier = readTillCashier()
  const signedInEmployee = readNumber(cashier?.employee_id)
  const chosen = signedInEmployee
    ? readNumber(cashier?.linked_user_id)
    : readNumber(getSelectedCashierId(context.branch_id))
  const cashierId = given ?? chosen ?? context.user_id
  const employee = cashier
    ? { id: readNumber(cashier.employee_id), name: cashier.name ?? null }
    : // A cashier may sell under the owner's account, but the owner's drawer is not hers.
      isPrivileged && cashierId === context.user_id
      ? null
      : await findEmployee(cashierId, context)
  return {
    cashierId,
    employeeId: employee?.id ?? null,
    name: employee ? employee.name : await getCurrentUserName(),
    signedInEmployee,
    isPrivileged,
  }
}

/** The employee to whom the user's account belongs, when there is exactly one. */
async function findEmployee(userId: number | null, context: UserContext) {
  const employees = await readShopRows('employees', context)
  const [employee, another] = employees.filter(row => Number(row.linked_user_id) === userId)
  if (!employee || another) return null
  return { id: serverIdOf(employee) || null, name: getEmployeeDisplayName(employee) }
}

function newRegister(
  { openingCash, notes = '', count = {} }: Opening,
  holder: Holder,
  context: UserContext,
): CashRegisterFields {
  const opening = toRupees(readCents(openingCash))
  return {
    status: 'open',
    register_number: newRegisterNumber(context.branch_id),
    cashier_id: holder.cashierId,
    employee_id: holder.employeeId,
    employee_name: holder.name,
    opened_by: context.user_id,
    user_id: context.user_id,
    ...getPosDeviceInfo(),
    opened_at: nowIsoUtc(),
    opening_balance: opening,
    opening_cash: opening,
    expected_balance: opening,
    notes,
    opening_notes: notes,
    cash_ins: [],
    cash_outs: [],
    ...(Object.keys(count).length > 0 && { opening_notes_breakdown: count }),
  }
}

/** REG-<branch>-<time by this device's clock><two random digits>: unique without asking anybody. */
function newRegisterNumber(branchId: number | null): string {
  const now = new Date()
  const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()]
  const time = now.getFullYear() + parts.map(part => String(part).padStart(2, '0')).join('')
  const chance = String(Math.floor(Math.random() * 100)).padStart(2, '0')
  return `REG-${branchId}-${time}${String(now.getMilliseconds()).padStart(3, '0')}${chance}`
}
