import { type AppEvents, emitAppEvent } from '../../foundation/events'
import { currentEntry, replacePage } from '../../foundation/pageHistory'
import { lsUnderscore } from '../../foundation/slot'

type PendingBill = AppEvents['posOpenBill']

const KEY = lsUnderscore('pending_open_bill')

/** By then the dialog that it was asked for in has given its place in the browser's history back. */
const HAND_OVER_MS = 100

/** Goes to the till and shows the bill there. */
export function openBillAtTill(pending: PendingBill): void {
  try {
    // A till that is still loading hears no event.
    sessionStorage.setItem(KEY, JSON.stringify(pending))
  } catch (error) {
    console.warn('Could not store pending bill:', error)
  }
  if (currentEntry().page !== 'pos') replacePage('pos')
  emitAppEvent('navigateToPage', { page: 'pos' })
  setTimeout(() => emitAppEvent('posOpenBill', pending), HAND_OVER_MS)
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
