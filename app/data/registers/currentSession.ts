import type { RegisterSession, TillCashier } from './session'

/** The open register of whoever sells at this till; null when there is none that he may use here. */
export async function getCurrentSession(): Promise<RegisterSession | null> {
  throw new Error('not built yet')
}

/** The open registers of the branch, whoever's they are. */
export async function getAllOpenRegisters(): Promise<RegisterSession[]> {
  throw new Error('not built yet')
}

export function findOpenRegisterForPosCashierSession(
  _registers: readonly RegisterSession[],
  _cashier: TillCashier | null,
): RegisterSession | null {
  throw new Error('not built yet')
}

/** The registers of the branch, newest first. */
export async function getRegisterHistory(_limit = 30): Promise<RegisterSession[]> {
  throw new Error('not built yet')
}
