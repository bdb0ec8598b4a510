import type { AppEvents } from '../../foundation/events'
import { lsUnderscore } from '../../foundation/slot'

type PendingBill = AppEvents['posOpenBill']

const KEY = lsUnderscore('pending_open_bill')

/** For a till that is still loading, and so hears no event. */
export function leaveBillForTill(pending: PendingBill): void {
  try {
    sessionStorage.setItem(KEY, JSON.stringify(pending))
  } catch (error) {
    console.warn('Could not store pending bill:', error)
  }
}

/** Gives it once. */
export function takePendingBill(): PendingBill['bill'] | null {
  try {
    const stored = sessionStorage.getItem(KEY)
    sessionStorage.removeItem(KEY)
    return JSON.parse(stored ?? 'null')?.bill ?? null
  } catch {
    return null
  }
}
