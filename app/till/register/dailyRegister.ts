import { getCurrentUserContext } from '../../auth/scope'
import type { Arrival } from '../../data/registers/arrival'
import { closeRegisterAtExpectedBalance } from '../../data/registers/closeRegister'
import { getAllOpenRegisters, isOwnerOrAdmin } from '../../data/registers/currentSession'
import { isOfDay, localDayKey, sessionLocalDayKey } from '../../data/registers/days'
import { openRegister, stampRegisterOpenedDeviceIfMissing } from '../../data/registers/openRegister'
import { oldestFirst } from '../../data/registers/openRegisters'
import { getSalesForRegister } from '../../data/registers/registry'
import type { RegisterSession } from '../../data/registers/session'
import { getSessionSummary } from '../../data/registers/summary'
import { setSelectedCashierFromSession } from '../../data/selectedCashier'
import { isSameScope, type PosScope, posScopeKey } from '../../data/tillScope'
import { canUseRegisterOnThisDevice, wasOpenedOnThisDevice } from '../../foundation/device'
import { deviceSetting } from '../../foundation/deviceSetting'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { lsColon } from '../../foundation/slot'
import { awaitArrival } from '../../sync/service/arrival'
import { confirmCashRegisterWithServer } from '../../sync/service/confirmRegisters'
import { describeRegisterError } from './describeRegisterError'

export interface DailyRegister {
  /** False without `blocked`: registers are opened by hand here, or today's was closed by hand. */
  ok: boolean
  blocked?: boolean
  action?: 'reuse' | 'rolled' | 'opened'
  session?: RegisterSession
  /** The sentence to show when the till is blocked. */
  message?: string
}

/** Once a day, and only while there is a network, the till waits so long for the server. */
const LONGEST_WAIT_MS = 2_000

/** By this the registers are known that nobody opened by hand. */
const MARK = 'skip cash registry'

export const isSkipCashRegistryEnabled = () => getGeneralSettings().skipCashRegistry === true

/** One for each branch: somebody may go on to another while this one still waits for the server. */
const runs = new Map<string | null, Promise<DailyRegister>>()
let hasWaiting = false

/** Whether a register of an earlier day is to be closed as soon as all its bills are here. */
export const hasWaitingRegisters = () => hasWaiting

/**
 * Keeps one register per branch and day open where the branch wishes no counting: today's, opened here if there is
 * none. Those of earlier days are closed at what they should hold.
 */
export async function ensureSkipCashRegistryDay(): Promise<DailyRegister> {
  if (!isSkipCashRegistryEnabled()) return { ok: false }
  const scope = await readScope()
  const key = posScopeKey(scope)
  const run =
    runs.get(key) ??
    keepTodayOpen(scope)
      .catch(error => {
        if (error instanceof ScopeChange) return { ok: false }
        return blocked(error, 'open today’s automatic cash register')
      })
      .finally(() => runs.delete(key))
  runs.set(key, run)
  return run
}

const blocked = (error: unknown, action: string): DailyRegister => ({
  ok: false,
  blocked: true,
  message: describeRegisterError(error, action),
})

class ScopeChange extends Error {}

async function readScope(): Promise<PosScope> {
  const { user_id: id, business_id, branch_id } = await getCurrentUserContext()
  return { id, business_id, branch_id }
}

async function keepTodayOpen(scope: PosScope): Promise<DailyRegister> {
  const branchId = scope.branch_id
  /** Nothing is opened or closed for a branch that somebody has left meanwhile. */
  const stay = async () => {
    if (!isSameScope(scope, await readScope())) throw new ScopeChange()
  }
  const today = localDayKey()
  if (today && closedByHand(branchId).read() === today) return { ok: false }

  // Around midnight the clock of another till may be in the next day already.
  const isOfToday = (register: RegisterSession) =>
    isOfDay(register, today) || (sessionLocalDayKey(register) ?? '') > (today ?? '')
  const known = await getAllOpenRegisters()
  const hasToday = known.some(isOfToday)
  const patience = hasToday ? { withinMs: 500 } : { connectWithinMs: LONGEST_WAIT_MS }
  // Another till may have opened it already, and may have sold into yesterday's until late.
  const arrival =
    hasToday && known.length === 1 ? 'complete' : await awaitArrival({ ...patience, mayWait: true })
  if (!hasToday && arrival === 'arriving') await confirmCashRegisterWithServer()
  await stay()
  const open = oldestFirst(await getAllOpenRegisters())
  const kept = open.find(isOfToday)
  /** The others wait until all their bills are here. */
  const closable: RegisterSession[] = []
  for (const register of open) {
    if (register !== kept && (await hasItsBills(register, arrival))) closable.push(register)
  }
  hasWaiting = open.length > closable.length + (kept ? 1 : 0)
  if (kept) {
    for (const extra of closable) {
      await stay()
      await (isOfToday(extra) ? closeIfUnused(extra) : closeLeftOver(extra))
    }
    await stay()
    return adopt(kept)
  }

  for (const register of closable) {
    await stay()
    try {
      await closeAtEndOfDay(register)
    } catch (error) {
      logCaughtError('[SkipCashRegistry] Could not auto-close previous day register', error)
      return { ...blocked(error, 'close the previous day’s automatic cash register'), session: register }
    }
  }
  await stay()
  clearSkipRegistryManuallyClosed(branchId)
  const session = await openRegister({
    openingCash: 0,
    notes: `Auto-opened for local day ${today} (${MARK})`,
  })
  return { ok: true, action: closable.length > 0 ? 'rolled' : 'opened', session }
}

/** Without the server only of one that was opened here, and into which no other till has sold. */
async function hasItsBills(register: RegisterSession, arrival: Arrival): Promise<boolean> {
  if (arrival === 'complete' || arrival === 'arriving') return arrival === 'complete'
  if (!wasOpenedOnThisDevice(register)) return false
  return (await getSalesForRegister(register)).every(sale => sale._local_stock_applied)
}

async function adopt(register: RegisterSession): Promise<DailyRegister> {
  const use = canUseRegisterOnThisDevice(register, { isOwnerOrAdmin: await isOwnerOrAdmin() })
  if (!use.ok) return { ok: false, blocked: true, message: use.message, session: register }
  const session = await stampRegisterOpenedDeviceIfMissing(register)
  setSelectedCashierFromSession(session)
  return { ok: true, action: 'reuse', session }
}

function closeAtEndOfDay(register: RegisterSession) {
  const day = sessionLocalDayKey(register) ?? 'previous day'
  return closeRegisterAtExpectedBalance(register, `Auto-closed at end of local day ${day} (${MARK})`)
}

const isAutomatic = ({ notes, opening_notes }: RegisterSession) =>
  `${notes} ${opening_notes}`.toLowerCase().includes(MARK)

/** When today's was opened, bills of this one were still on their way. */
async function closeLeftOver(register: RegisterSession): Promise<void> {
  try {
    if (isAutomatic(register)) await closeAtEndOfDay(register)
  } catch (error) {
    logCaughtError('[SkipCashRegistry] Could not auto-close previous day register', error)
  }
}

/** Two tills may have opened one each before they heard of each other. The one that holds nothing goes. */
async function closeIfUnused(register: RegisterSession): Promise<void> {
  try {
    if (!isAutomatic(register) || (await isUsed(register))) return
    await closeRegisterAtExpectedBalance(
      register,
      'Auto-closed unused extra register (this branch already had an open till)',
    )
  } catch (error) {
    logCaughtError('[SkipCashRegistry] Could not close extra register', error)
  }
}

async function isUsed(register: RegisterSession): Promise<boolean> {
  const summary = await getSessionSummary(register)
  if (!summary) return true
  const { grossSalesAmount, refundCount, exchangeCount, cashInEntries, cashOutEntries } = summary
  const counts = [
    summary.totalSalesCount,
    grossSalesAmount,
    refundCount,
    exchangeCount,
    summary.totalExpenses,
  ]
  return (
    [...counts, summary.customerCashPaymentsTotal].some(count => count !== 0) ||
    summary.otherCustomerPayments.length + cashInEntries.length + cashOutEntries.length > 0
  )
}

type BranchId = PosScope['branch_id']

/** The day on which somebody closed the branch's register by hand: it is not opened again behind his back. */
const closedByHand = (branchId: BranchId) =>
  deviceSetting(lsColon(`skipRegistryManualClose:${branchId}`), stored => String(stored ?? ''))

/** Somebody has closed a register here, and nobody has chosen the next one since. */
export const wasClosedByHand = (branchId: BranchId) => closedByHand(branchId).read() !== ''

export function markSkipRegistryManuallyClosed(branchId: BranchId): void {
  const today = localDayKey()
  if (branchId && today) closedByHand(branchId).write(today)
}

export const clearSkipRegistryManuallyClosed = (branchId: BranchId) => closedByHand(branchId).remove()
