import { emitAppEvent } from '../../foundation/events'
import { goToTill } from '../../foundation/goToTill'
import type { RegisterSession } from './session'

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

const RECALLED = 'recalledRegisterNumber'

/** Whoever has recalled a drawer in this window goes on in it, also in that of another account. */
export const noteRecalled = (registerNumber: string | null) =>
  sessionStorage.setItem(RECALLED, registerNumber ?? '')

export const wasRecalledHere = ({ register_number }: RegisterSession) =>
  Boolean(register_number) && register_number === sessionStorage.getItem(RECALLED)
