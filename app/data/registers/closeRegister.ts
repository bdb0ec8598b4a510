import type { CashCount } from './openRegister'
import type { RegisterSession } from './session'

export interface Closing {
  /** The register on the screen. */
  register: RegisterSession
  countedCash: number
  notes?: string
  count?: CashCount
}

/** Closes a register with what was counted. Throws a `Refusal` with the sentence to show. */
export async function closeRegister(_closing: Closing): Promise<RegisterSession> {
  throw new Error('not built yet')
}

/** Closes it as if exactly the expected cash had been counted. */
export async function closeRegisterAtExpectedBalance(
  _register: RegisterSession,
  _notes = 'Closed at expected balance.',
): Promise<RegisterSession> {
  throw new Error('not built yet')
}
