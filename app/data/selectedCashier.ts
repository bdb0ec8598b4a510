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

export function getSelectedCashRegisterNumber(branchId?: MaybeId): string | null {
  return getSelectedCashierId(branchId) ? readSetting(REGISTER) || null : null
}

export function setSelectedCashierFromSession(
  session: SaleRegisterSession | null | undefined,
  branchId?: MaybeId,
): void {
  if (!session?.register_number || !isPresent(session.cashier_id)) return
  const branch = branchId ?? session.branch_id ?? null
  localStorage.setItem(CASHIER, String(session.cashier_id))
  if (isPresent(branch)) localStorage.setItem(BRANCH, String(branch))
  localStorage.setItem(REGISTER, session.register_number)
  emitAppEvent('selectedCashierChanged', { cashierId: session.cashier_id, branchId: branch })
}

export function clearSelectedCashier(): void {
  const hadOne = Boolean(readSetting(CASHIER))
  for (const key of [CASHIER, BRANCH, REGISTER]) localStorage.removeItem(key)
  if (hadOne) emitAppEvent('selectedCashierChanged', { cashierId: null, branchId: null })
}
