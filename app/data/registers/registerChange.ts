import { emitAppEvent } from '../../foundation/events'
import { goToTill } from '../../foundation/goToTill'

let isAsked = false

/** Goes to the till, which asks there who sells from now on, and into which register. */
export function askForRegisterChange(): void {
  // A till that is still loading hears no event.
  isAsked = true
  goToTill(() => emitAppEvent('openDrawerSelectionRequested'))
}

/** Gives it once. */
export function takeRegisterChange(): boolean {
  const wasAsked = isAsked
  isAsked = false
  return wasAsked
}
