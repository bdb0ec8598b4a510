import type { RegisterSession } from '../../data/registers/session'

export interface DailyRegister {
  ok: boolean
  /** The branch counts its registers by hand, or somebody closed today's by hand. */
  skipped?: boolean
  blocked?: boolean
  manuallyClosed?: boolean
  scopeChanged?: boolean
  action?: 'reuse' | 'rolled' | 'opened'
  session?: RegisterSession
  /** The sentence to show when the till is blocked. */
  message?: string
}

/** Keeps one register per branch and day open where the branch wishes no counting. */
export async function ensureSkipCashRegistryDay(): Promise<DailyRegister> {
  throw new Error('not built yet')
}
