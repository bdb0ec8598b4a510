import { getCurrentUserRole } from '../../auth/permissions'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { canUseRegisterOnThisDevice } from '../../foundation/device'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { onStored } from '../../storage/live/onStored'
import { getAllKeysByIndex, getByIds } from '../../storage/reads/queries'
import { getAllFromTablesByTable } from '../../storage/reads/rows'
import {
  getSelectedCashierId,
  getSelectedCashRegisterNumber,
  setSelectedCashierFromSession,
} from '../selectedCashier'
import { belongsToScope, isSameScope, posScopeKey } from '../tillScope'
import { isOfDay, localDayKey } from './days'
import {
  findRegisterOfCashier,
  findRegisterOfEmployee,
  findRegisterOfUser,
  isOpenRegister,
  latestChangeFirst,
  oldestFirst,
  openRegistersOf,
} from './openRegisters'
import {
  isDrawerLocked,
  type RegisterSession,
  readTillCashier,
  type StoredRegister,
  type TillCashier,
} from './session'

/** The open register of whoever sells at this till; null when there is none that he may use here. */
export async function getCurrentSession(): Promise<RegisterSession | null> {
  const context = await getCurrentUserContext()
  if (!posScopeKey(scopeOf(context))) return null
  const registers = await readOpenRegisters(context)
  const register = await findCurrent(registers, context)
  const now = await getCurrentUserContext()
  // Somebody switched the branch meanwhile.
  if (!isSameScope(scopeOf(context), scopeOf(now))) return getCurrentSession()
  return register
}

export interface OfficeDrawer {
  register: RegisterSession | null
  /** Why the one that is open does not count. */
  locked?: string
}

/** The same for cash that is entered outside the till, where nobody is asked for a PIN. */
export async function getOfficeDrawer(): Promise<OfficeDrawer> {
  const register = await getCurrentSession()
  const isEverybodys = getGeneralSettings().skipCashRegistry === true
  if (!register || isEverybodys || !(await isDrawerLocked(register))) return { register }
  const cashier = register.employee_name || 'the cashier'
  const locked = `The register of ${cashier} is locked. Cash goes in or out only where ${cashier} is signed in at the till.`
  return { register: null, locked }
}

const scopeOf = ({ user_id: id, ...shop }: UserContext) => ({ ...shop, id })

async function findCurrent(
  registers: readonly RegisterSession[],
  { branch_id, user_id }: UserContext,
): Promise<RegisterSession | null> {
  const chosen = getSelectedCashRegisterNumber(branch_id)
  if (getGeneralSettings().skipCashRegistry === true) {
    return remember(findDailyRegister(registers, chosen), branch_id)
  }
  const cashier = readTillCashier()
  if (!cashier) return findRegisterOfUser(registers, getSelectedCashierId(branch_id) ?? user_id, chosen)

  // Another window of this device may have chosen it, for the cashier who works there.
  const isAnothers = registers.some(
    ({ register_number, employee_id }) =>
      register_number === chosen && employee_id && Number(employee_id) !== Number(cashier.employee_id),
  )
  const register =
    findRegisterOfEmployee(registers, cashier.employee_id, isAnothers ? null : chosen) ??
    (cashier.linked_user_id ? findRegisterOfCashier(registers, cashier, chosen) : null)
  if (!register) return null
  const isAllowed = canUseRegisterOnThisDevice(register, { isOwnerOrAdmin: await isOwnerOrAdmin() }).ok
  return isAllowed ? remember(register, branch_id) : null
}

/** The one register that a branch without counting keeps open: today's first. */
function findDailyRegister(registers: readonly RegisterSession[], chosen: string | null) {
  const today = localDayKey()
  const ofToday = registers.filter(register => isOfDay(register, today))
  return registers.find(register => register.register_number === chosen) ?? oldestFirst(ofToday)[0] ?? null
}

/** Whoever follows the choice looks the register up again, so it is told only when it is another one. */
function remember(register: RegisterSession | null, branchId: number | null): RegisterSession | null {
  const isKnown =
    getSelectedCashRegisterNumber(branchId) === register?.register_number &&
    getSelectedCashierId(branchId) === String(register?.cashier_id)
  if (!isKnown) setSelectedCashierFromSession(register, branchId)
  return register
}

export async function isOwnerOrAdmin(): Promise<boolean> {
  return ['owner', 'admin'].includes((await getCurrentUserRole()) ?? '')
}

/** The open registers of the branch, whoever's they are. */
export async function getAllOpenRegisters(): Promise<RegisterSession[]> {
  return readOpenRegisters(await getCurrentUserContext())
}

/** Keys of registers that were closed when they were last read. */
let closed = new Set<IDBValidKey>()
onStored(['cash_registers'], ({ cash_registers: keys = [] }) => {
  closed = new Set(keys === 'all' ? [] : closed)
  if (keys !== 'all') for (const key of keys) closed.delete(key)
})

/** The till asks after every bill. Closed registers pile up over the years, so each is read once and then left alone. */
async function readOpenRegisters(context: UserContext): Promise<RegisterSession[]> {
  if (context.branch_id === null) return []
  // What is learned now must not count after a change that comes in between.
  const known = closed
  const keys = await getAllKeysByIndex('tables', 'table_branch', ['cash_registers', context.branch_id])
  const wanted = keys.filter(key => !known.has(key))
  const found = await getByIds<StoredRegister>('tables', wanted, { bulkRead: true })
  // Between the two reads the server's id has given one of them another key: it is still open.
  if (found.size < wanted.length) return readOpenRegisters(context)
  const registers = [...found.values()]
  for (const register of registers) if (!isOpenRegister(register)) known.add(register.pk)
  return openRegistersOf(registers, context)
}

/** The cashier's register among open ones of one branch. */
export function findOpenRegisterForPosCashierSession(
  registers: readonly RegisterSession[],
  cashier: TillCashier | null,
): RegisterSession | null {
  return findRegisterOfCashier(
    registers,
    cashier,
    getSelectedCashRegisterNumber(registers[0]?.branch_id ?? null),
  )
}

/** Those of the branch that are open or were changed last, whenever they say they were opened; newest first. */
export async function getRegisterHistory(limit = 30): Promise<RegisterSession[]> {
  const context = await getCurrentUserContext()
  if (context.branch_id === null) return []
  const registers = await getAllFromTablesByTable<RegisterSession>('cash_registers', context.branch_id)
  const own = registers.filter(register => !register.deleted_at && belongsToScope(register, context))
  const closed = latestChangeFirst(own.filter(register => !isOpenRegister(register)))
  const latest = [...own.filter(isOpenRegister), ...closed].slice(0, limit)
  return oldestFirst(latest).reverse()
}
