/*
 * Keeps the chosen cashier, his branch and his register number in browser storage, together with
 * the user who chose them. Writing and clearing touch both `localStorage` and `sessionStorage` and
 * then emit `selectedCashierChanged`. Reading goes through `readChoice`, which prefers this
 * window's own value.
 */
import type { Id, SaleRegisterSession } from '../../common/sale/records'
import { authService } from '../auth/authService'
import { emitAppEvent } from '../foundation/events'
import { readSetting } from '../foundation/settingsStore'

/** Who sells at this till, chosen for one branch. The keys carry no slot. */
const CASHIER = 'selectedCashierId'
const BRANCH = 'selectedCashierBranchId'
const REGISTER = 'selectedCashRegisterNumber'
/** The user whose choice it is. */
const CHOSEN_BY = 'selectedCashierChosenBy'
const KEYS = [CASHIER, BRANCH, REGISTER, CHOSEN_BY]

type MaybeId = Id | null | undefined

/**
 * Zero counts as present, so ids are not tested by truthiness here.
 */
const isPresent = (id: MaybeId): id is Id => id != null && id !== ''

/** Whoever sells in another window of this device takes nobody along into his drawer. */
function readChoice(key: string): string | null {
  // The owner is checked only for the shared setting; a value in `sessionStorage` wins without it.
  // With no user signed in or no chooser stored, the shared value is used too.
  const me = authService.user?.id
  const chosenBy = readSetting(CHOSEN_BY)
  const isColleagues = me && chosenBy && chosenBy !== String(me)
  return sessionStorage.getItem(key) ?? (isColleagues ? null : readSetting(key))
}

export function getSelectedCashierId(branchId?: MaybeId): string | null {
  const cashier = readChoice(CASHIER) || null
  if (!isPresent(branchId)) return cashier
  // Given a branch, a choice stored without one does not count. Stored '2' matches 2, since both
  // sides become numbers.
  const branch = readChoice(BRANCH)
  return branch && Number(branch) === Number(branchId) ? cashier : null
}

export function getSelectedCashRegisterNumber(branchId?: MaybeId): string | null {
  return getSelectedCashierId(branchId) ? readChoice(REGISTER) || null : null
}

export function setSelectedCashierFromSession(
  session: SaleRegisterSession | null | undefined,
  branchId?: MaybeId,
): void {
  // A session without register number or cashier leaves the former choice standing.
  if (!session?.register_number || !isPresent(session.cashier_id)) return
  const branch = branchId ?? session.branch_id ?? null
  for (const store of [localStorage, sessionStorage]) {
    store.setItem(CASHIER, String(session.cashier_id))
    if (isPresent(branch)) store.setItem(BRANCH, String(branch))
    store.setItem(REGISTER, session.register_number)
    store.setItem(CHOSEN_BY, String(authService.user?.id ?? ''))
  }
  emitAppEvent('selectedCashierChanged', { cashierId: session.cashier_id, branchId: branch })
}

export function clearSelectedCashier(): void {
  // Read before the keys go, or the event would never be emitted.
  const hadOne = Boolean(readChoice(CASHIER))
  for (const store of [localStorage, sessionStorage]) for (const key of KEYS) store.removeItem(key)
  if (hadOne) emitAppEvent('selectedCashierChanged', { cashierId: null, branchId: null })
}
