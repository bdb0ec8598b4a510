import type { Id, SaleRegisterSession } from '../../common/sale/records'
import { emitAppEvent } from '../foundation/events'
import { readSetting } from '../foundation/settingsStore'

/** Who sells at this till, chosen for one branch. The keys carry no slot. */
const CASHIER = 'selectedCashierId'
const BRANCH = 'selectedCashierBranchId'
const REGISTER = 'selectedCashRegisterNumber'

type MaybeId = Id | null | undefined

const isPresent = (id: MaybeId): id is Id => id != null && id !== ''

export function getSelectedCashierId(branchId?: MaybeId): string | null {
  const cashier = readSetting(CASHIER) || null
  if (!isPresent(branchId)) return cashier
  const branch = readSetting(BRANCH)
  return branch && Number(branch) === Number(branchId) ? cashier : null
}

export function setSelectedCashierId(cashierId: MaybeId, branchId?: MaybeId): void {
  if (!isPresent(cashierId)) {
    clearSelectedCashier()
    return
  }
  // The register belongs to the cashier who opened it.
  if (getSelectedCashierId(branchId) !== String(cashierId)) localStorage.removeItem(REGISTER)
  localStorage.setItem(CASHIER, String(cashierId))
  if (isPresent(branchId)) localStorage.setItem(BRANCH, String(branchId))
  emitAppEvent('selectedCashierChanged', { cashierId, branchId: branchId ?? null })
}

export function getSelectedCashRegisterNumber(branchId?: MaybeId): string | null {
  return getSelectedCashierId(branchId) ? readSetting(REGISTER) || null : null
}

export function setSelectedCashierFromSession(
  session: SaleRegisterSession | null | undefined,
  branchId?: MaybeId,
): void {
  if (!session?.register_number || !isPresent(session.cashier_id)) return
  const branch = branchId ?? session.branch_id ?? null
  setSelectedCashierId(session.cashier_id, branch)
  localStorage.setItem(REGISTER, session.register_number)
  emitAppEvent('selectedCashierChanged', { cashierId: session.cashier_id, branchId: branch })
}

export function clearSelectedCashier(): void {
  const hadOne = Boolean(readSetting(CASHIER))
  for (const key of [CASHIER, BRANCH, REGISTER]) localStorage.removeItem(key)
  if (hadOne) emitAppEvent('selectedCashierChanged', { cashierId: null, branchId: null })
}

export function hasSessionForSelectedCashier(
  sessions: readonly SaleRegisterSession[],
  branchId?: MaybeId,
): boolean {
  const cashier = getSelectedCashierId(branchId)
  const register = getSelectedCashRegisterNumber(branchId)
  if (!cashier) return false
  return sessions.some(
    session =>
      String(session.cashier_id) === cashier &&
      (!register || session.register_number === register) &&
      (!isPresent(branchId) ||
        !isPresent(session.branch_id) ||
        Number(session.branch_id) === Number(branchId)),
  )
}
