import { isCreditMethod } from '../../../common/customers/credit'
import { formatRupees, readCents, sumOf, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { mergeCashEntries, movedCents, readCashEntries } from '../../../common/register/registerCash'
import { cashAvailableToTakeOut } from '../../../common/register/registerSummary'
import { recordReferencesRegister, registerRefsOf } from '../../../common/register/registers'
import { splitPaymentAmount } from '../../../common/sale/classification'
import type { SalePayment, StoredSale } from '../../../common/sale/records'
import { readStoredList } from '../../../common/text/storedJson'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { getCurrentSession } from './currentSession'
import { isOpenRegister } from './openRegisters'
import { changeRegister, readOpenRegister } from './saveRegister'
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

function addMovement(
  tx: WriteTransaction,
  register: StoredRegister,
  list: 'cash_ins' | 'cash_outs',
  movement: CashMovement,
) {
  const entries = { [list]: mergeCashEntries(register[list], [movement]) }
  const moved = movedCents({ ...register, ...entries }) - movedCents(register)
  const expected_balance = toRupees(readCents(register.expected_balance) + moved)
  return changeRegister(tx, register, { ...entries, expected_balance })
}

/**
 * A bill stays in the drawer that sold it. Where another one takes or gives back the difference of an edit, that money
 * has moved between the two, and neither may be found short of it. One that is closed keeps the figures of its close.
 */
export async function moveCashOfEdit(
  tx: WriteTransaction,
  [before, after]: readonly [StoredSale, StoredSale],
  paidAt: Pick<RegisterSession, 'register_number'>,
  { branch_id, user_id }: UserContext,
): Promise<void> {
  const cents = cashOf(after) - cashOf(before) - correctedCash(before, after)
  if (cents === 0 || !paidAt.register_number) return
  const key = ['cash_registers', Number(branch_id)]
  const registers = await tx.getAllByIndex<StoredRegister>('tables', 'table_branch', key)
  const [payer, seller] = [{ cash_register_id: paidAt.register_number }, { ...before }].map(record =>
    registers.find(register => recordReferencesRegister(record, register)),
  )
  if (payer === seller) return
  const reason = `Edited bill #${before.sale_number}`
  for (const [register, change] of [
    [payer, cents],
    [seller, -cents],
  ] as const) {
    if (!register || !isOpenRegister(register)) continue
    const movement = newMovement({ amount: toRupees(Math.abs(change)), reason }, user_id)
    await addMovement(tx, register, change > 0 ? 'cash_ins' : 'cash_outs', movement)
  }
}

/**
 * How the sale was paid may have been booked wrongly. Putting that right moves no money: it has been in the drawer that
 * sold the bill ever since, or never was. The bill of an online order was sold by none, and is paid where it is edited.
 */
function correctedCash(before: StoredSale, { payments }: StoredSale): number {
  if (!registerRefsOf({ ...before }).some(Boolean)) return 0
  const all = readStoredList<SalePayment>(payments)
  const earlier = all.filter(({ is_earlier }) => is_earlier)
  // What turns out to be a debt has no earlier payment any more.
  if (earlier.length === 0 && !all.some(({ method }) => isCreditMethod(method))) return 0
  const cash = sumOf(earlier, ({ method, amount }) => (method === 'cash' ? readCents(amount) : 0))
  return cash - readCents(splitPaymentAmount(before.payment_method, before.total_amount).cash)
}

/** Below 0 where the goods handed in were worth more than the new ones. */
const cashOf = ({ payment_method, total_amount }: StoredSale) =>
  Math.sign(readCents(total_amount)) * readCents(splitPaymentAmount(payment_method, total_amount).cash)
