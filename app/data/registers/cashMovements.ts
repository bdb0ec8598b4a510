import { formatRupees, readCents, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { mergeCashEntries, movedCents, readCashEntries } from '../../../common/register/registerCash'
import { cashAvailableToTakeOut } from '../../../common/register/registerSummary'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { getCurrentSession } from './currentSession'
import { changeRegister, readOpenRegister } from './saveRegister'
import type { CashCount, RegisterSession } from './session'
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
  const method = given.method ?? 'cash'
  const movement: CashMovement = {
    local_id: newLocalId(),
    amount: toRupees(readCents(given.amount)),
    reason: given.reason,
    notes: given.notes ?? '',
    method,
    cash_breakdown: method === 'cash' ? (given.cash_breakdown ?? null) : null,
    created_by: user_id,
    created_at: nowIsoUtc(),
  }
  return writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const stored = await readOpenRegister(tx, session)
      if (!stored) throw new Refusal(NOT_OPEN)
      await drawer.check?.(stored, tx)
      const entries = { [list]: mergeCashEntries(stored[list], [movement]) }
      const moved = movedCents({ ...stored, ...entries }) - movedCents(stored)
      const expected_balance = toRupees(readCents(stored.expected_balance) + moved)
      const register = await changeRegister(tx, stored, { ...entries, expected_balance })
      return { movement, register, earlier: readCashEntries(stored[list]) }
    },
    { durability: 'strict', failure: 'Cash movement save aborted' },
  )
}
