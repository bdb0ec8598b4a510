import type { CashCount } from './openRegister'

export interface CashMovement {
  local_id: string
  type: 'in' | 'out'
  amount: number
  reason: string
  notes: string
  method: 'cash' | 'card'
  cash_breakdown: CashCount | null
  created_by: number | null
  created_at: string
}

export type NewCashMovement = Pick<CashMovement, 'amount' | 'reason'> &
  Partial<Pick<CashMovement, 'notes' | 'method' | 'cash_breakdown'>>

/** Cash put into the open drawer. */
export async function cashIn(_movement: NewCashMovement): Promise<CashMovement> {
  throw new Error('not built yet')
}

/** Cash taken out of the open drawer. */
export async function cashOut(_movement: NewCashMovement): Promise<CashMovement> {
  throw new Error('not built yet')
}
