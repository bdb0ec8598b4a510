import type { RegisterSession } from './session'

export interface RegisterSessionSummary {
  session: RegisterSession
  openingBalance: number
  cashFromSales: number
  totalCardSales: number
  totalSalesCount: number
  totalSalesAmount: number
  cashIn: number
  cashOut: number
  expectedBalance: number
}

/** The account of a register session, by default of the current one; null when there is none. */
export async function getSessionSummary(
  _session?: RegisterSession | null,
): Promise<RegisterSessionSummary | null> {
  throw new Error('not built yet')
}
