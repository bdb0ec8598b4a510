import { type AppEvents, emitAppEvent } from '../../foundation/events'
import { goToTill } from '../../foundation/goToTill'
import { lsUnderscore } from '../../foundation/slot'

type PendingBill = AppEvents['posOpenBill']

const KEY = lsUnderscore('pending_open_bill')

/** Goes to the till and shows the bill there. */
export function openBillAtTill(pending: PendingBill): void {
  try {
    // A till that is still loading hears no event.
    sessionStorage.setItem(KEY, JSON.stringify(pending))
  } catch (error) {
    console.warn('Could not store pending bill:', error)
  }
  goToTill(() => emitAppEvent('posOpenBill', pending))
}

/** Gives it once. */
export function takePendingBill(): PendingBill | null {
  try {
    const stored = sessionStorage.getItem(KEY)
    sessionStorage.removeItem(KEY)
    return JSON.parse(stored ?? 'null')
  } catch {
    return null
  }
}
