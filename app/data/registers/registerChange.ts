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

let recalled: string | null = null

/** Whoever has recalled a drawer here goes on in it, also in that of another account. */
export function noteRecalled(registerNumber: string | null): void {
  recalled = registerNumber
}

export const wasRecalledHere = ({ register_number }: RegisterSession) =>
  recalled !== null && register_number === recalled
