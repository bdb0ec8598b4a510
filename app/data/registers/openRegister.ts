import type { RegisterSession } from './session'

/** How many there are of each note and coin. */
export type CashCount = Readonly<Record<string, number>>

export interface Opening {
  openingCash: number
  notes?: string
  count?: CashCount
  /** Whose drawer it is; without it the cashier's at this till. */
  cashierId?: number | null
}

/** Opens the cashier's register, or gives the one that he has open. Throws a `Refusal` with the sentence to show. */
export async function openRegister(_opening: Opening): Promise<RegisterSession> {
  throw new Error('not built yet')
}

/** A register that was opened without naming a device belongs to the first one that uses it. */
export async function stampRegisterOpenedDeviceIfMissing(
  _register: RegisterSession,
): Promise<RegisterSession> {
  throw new Error('not built yet')
}
