import type { SaleRegisterSession } from '../../../common/sale/records'

/** What a sale asks of the till: the open register session, and who signed in there with a PIN. */
export interface TillSession {
  getRegisterSession(): Promise<SaleRegisterSession | null>
  getCashierName(): string | null
}

/** Registers and the till lie on higher floors; the start-up hands over what they know. */
export const tillSession: TillSession = {
  getRegisterSession: async () => null,
  getCashierName: () => null,
}

export function setTillSession(source: TillSession): void {
  Object.assign(tillSession, source)
}
