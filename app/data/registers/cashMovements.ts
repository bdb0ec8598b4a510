import { isCreditMethod } from '../../../common/customers/credit'
import { formatRupees, readCents, toRupees } from '../../../common/money'
import type { CashEntry } from '../../../common/records/fields/registers'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import {
  type ENTRY_LISTS,
  mergeCashEntries,
  movedCents,
  readCashEntries,
  reasonOfEdit,
} from '../../../common/register/registerCash'
import { cashAvailableToTakeOut } from '../../../common/register/registerSummary'
import { recordReferencesRegister, wasSoldAtRegister } from '../../../common/register/registers'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import type { SalePayment, StoredSale } from '../../../common/sale/records'
import { paidBackBy, sharesOf } from '../../../common/sale/returnValue'
import { readStoredList } from '../../../common/text/storedJson'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { getCurrentSession } from './currentSession'
import { isOpenRegister } from './openRegisters'
import { changeRegister, readOpenRegister, readRegister } from './saveRegister'
import type { CashCount, RegisterSession, StoredRegister } from './session'
import { readFigures } from './summary'

export interface CashMovement {
  local_id: string
  /** In rupees. */
  amount: number
  reason: string
  notes: string
  /** "card" for money that never was in the drawer. */
  method: 'cash' | 'card'
  cash_breakdown: CashCount | null
  created_by: number | null
  created_at: string
}

export type NewCashMovement = Pick<CashMovement, 'amount' | 'reason'> &
  Partial<Pick<CashMovement, 'notes' | 'method' | 'cash_breakdown'>>

const NOT_OPEN = 'No open register session. Please open the register first.'

/** Money put into an open drawer, by default that of this till. */
export async function cashIn(movement: NewCashMovement, register?: RegisterSession): Promise<CashMovement> {
  return (await moveCash('cash_ins', movement, { register })).movement
}

/** Money taken out of it. */
export async function cashOut(movement: NewCashMovement, register?: RegisterSession): Promise<CashMovement> {
  return (await moveCash('cash_outs', movement, { register })).movement
}

/** At the till only the takings may leave the drawer, never its float. */
export function cashOutOfTakings(movement: NewCashMovement) {
  return moveCash('cash_outs', movement, {
    async check(register, tx) {
      if (movement.method === 'card') return
      const available = cashAvailableToTakeOut(await readFigures(register, tx))
      if (readCents(movement.amount) <= readCents(available)) return
      const limit = formatRupees(available)
      throw new Refusal(`You can only take out ${limit}. The opening balance stays in the drawer.`)
    },
  })
}

interface Drawer {
  register?: RegisterSession
  /** Runs in the transaction that moves the money, so that two windows cannot both take the last of it. */
  check?: (register: RegisterSession, tx: WriteTransaction) => Promise<void>
}

/** Movements are kept on their register, so that every device which closes it knows them. */
async function moveCash(list: 'cash_ins' | 'cash_outs', given: NewCashMovement, drawer: Drawer) {
  const session = drawer.register ?? (await getCurrentSession())
  if (!session) throw new Refusal(NOT_OPEN)
  const { user_id } = await getCurrentUserContext()
  const movement = newMovement(given, user_id)
  return writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const stored = await readOpenRegister(tx, session)
      if (!stored) throw new Refusal(NOT_OPEN)
      await drawer.check?.(stored, tx)
      const register = await addMovement(tx, stored, list, movement)
      return { movement, register, earlier: readCashEntries(stored[list]) }
    },
    { durability: 'strict', failure: 'Cash movement save aborted' },
  )
}

function newMovement(given: NewCashMovement, created_by: number | null): CashMovement {
  const method = given.method ?? 'cash'
  return {
    local_id: newLocalId(),
    amount: toRupees(readCents(given.amount)),
    reason: given.reason,
    notes: given.notes ?? '',
    method,
    cash_breakdown: method === 'cash' ? (given.cash_breakdown ?? null) : null,
    created_by,
    created_at: nowIsoUtc(),
  }
}

export function addMovement(
  tx: WriteTransaction,
  register: StoredRegister,
  list: (typeof ENTRY_LISTS)[number],
  movement: CashEntry,
) {
  const entries = { [list]: mergeCashEntries(register[list], [movement]) }
  const moved = movedCents({ ...register, ...entries }) - movedCents(register)
  const expected_balance = toRupees(readCents(register.expected_balance) + moved)
  // A close keeps its figures.
  return changeRegister(tx, register, { ...entries, ...(isOpenRegister(register) && { expected_balance }) })
}

/** Puts money that was taken into the account of a drawer, or below 0 out of it, whether it is still open or not. */
export async function moveMoney(
  tx: WriteTransaction,
  drawer: RegisterSession,
  [method, cents]: readonly [string, number],
  movement: CashEntry,
): Promise<void> {
  const register = await readRegister(tx, drawer)
  if (!register) return
  const isCash = method === 'cash'
  const list = !isCash ? 'other_takings' : cents > 0 ? 'cash_ins' : 'cash_outs'
  const amount = toRupees(isCash ? Math.abs(cents) : cents)
  await addMovement(tx, register, list, { ...movement, amount, method })
}

/** The registers of a branch, open and closed. */
export const readRegisters = (tx: WriteTransaction, { branch_id }: Pick<UserContext, 'branch_id'>) =>
  tx.getAllByIndex<StoredRegister>('tables', 'table_branch', ['cash_registers', Number(branch_id)])

/**
 * A bill stays in the drawer that sold it. Where another one takes or gives back the difference of an edit, that money
 * has moved between the two, and neither may be found short of it, whether it is still open or not. The bill of an online
 * order was sold by none: all that is paid for it lies where it is edited.
 */
export async function moveMoneyOfEdit(
  tx: WriteTransaction,
  [before, after]: readonly [StoredSale, StoredSale],
  paidAt: Pick<RegisterSession, 'register_number'>,
  context: UserContext,
): Promise<void> {
  const wasSold = wasSoldAtRegister(before)
  const taken = moneyTaken(before, after)
    .map(([method, cents]) => [!wasSold && cents < 0 ? paidBackBy(method) : method, cents] as const)
    .filter(([method]) => !wasSold || method === 'cash')
  if (taken.length === 0 || !paidAt.register_number) return
  const registers = await readRegisters(tx, context)
  const [payer, seller] = [{ cash_register_id: paidAt.register_number }, { ...before }].map(record =>
    registers.find(register => recordReferencesRegister(record, register)),
  )
  if (payer === seller) return
  const reason = reasonOfEdit(before.sale_number)
  const moveFor = async (drawer: StoredRegister | undefined, method: string, cents: number) =>
    drawer && moveMoney(tx, drawer, [method, cents], newMovement({ amount: 0, reason }, context.user_id))
  for (const [method, cents] of taken) {
    await moveFor(payer, method, cents)
    await moveFor(seller, method, -cents)
  }
}

/**
 * What changed hands with an edit, in cents by method. How the sale was paid may have been booked wrongly: putting that
 * right moves no money.
 */
function moneyTaken(before: StoredSale, after: StoredSale): [string, number][] {
  const payments = readStoredList<SalePayment>(after.payments)
  const earlier = payments.filter(({ is_earlier }) => is_earlier)
  // What turns out to be a debt, or is paid only now, has no earlier payment any more.
  const isUnpaid = !wasSoldAtRegister(before) || payments.some(({ method }) => isCreditMethod(method))
  const isKept = earlier.length > 0 || (isUnpaid && readCents(after.total_amount) >= 0)
  const kept = isKept
    ? earlier.map(({ method, amount }) => [normalizePaymentMethod(method), readCents(amount)] as const)
    : moneyOf(before)
  const cents = new Map(moneyOf(after))
  for (const [method, part] of kept) cents.set(method, (cents.get(method) ?? 0) - part)
  return [...cents].filter(([method, part]) => part !== 0 && !isCreditMethod(method))
}

const moneyOf = ({ payment_method, total_amount }: StoredSale) =>
  Object.entries(sharesOf(payment_method, readCents(total_amount)))
