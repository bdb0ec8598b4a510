import { readCents, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { mergeCashEntries, movedCents } from '../../../common/register/registerCash'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { writeTogether } from '../../storage/database/writeTogether'
import { getCurrentSession } from './currentSession'
import { changeRegister, readOpenRegister } from './saveRegister'
import type { CashCount } from './session'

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

/** Money put into the open drawer of this till. */
export function cashIn(movement: NewCashMovement): Promise<CashMovement> {
  return moveCash('cash_ins', movement)
}

/** Money taken out of it. */
export function cashOut(movement: NewCashMovement): Promise<CashMovement> {
  return moveCash('cash_outs', movement)
}

/** Movements are kept on their register, so that every device which closes it knows them. */
async function moveCash(list: 'cash_ins' | 'cash_outs', given: NewCashMovement): Promise<CashMovement> {
  const session = await getCurrentSession()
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
  await writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const stored = await readOpenRegister(tx, session)
      if (!stored) throw new Refusal(NOT_OPEN)
      const entries = { [list]: mergeCashEntries(stored[list], [movement]) }
      const moved = movedCents({ ...stored, ...entries }) - movedCents(stored)
      const expected_balance = toRupees(readCents(stored.expected_balance) + moved)
      return changeRegister(tx, stored, { ...entries, expected_balance })
    },
    { durability: 'strict', failure: 'Cash movement save aborted' },
  )
  return movement
}
