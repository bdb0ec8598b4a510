import { emitAppEvent } from './events'
import { currentEntry, replacePage } from './pageHistory'

/** By then the dialog that it was asked for in has given its place in the browser's history back. */
const HAND_OVER_MS = 100

/** Shows the till. `tell` reaches one that was loaded already; another one looks for itself what was left for it. */
export function goToTill(tell: () => void): void {
  if (currentEntry().page !== 'pos') replacePage('pos')
  emitAppEvent('navigateToPage', { page: 'pos' })
  setTimeout(tell, HAND_OVER_MS)
}
