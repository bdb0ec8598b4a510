import { getCurrentUserContext } from '../../auth/scope'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { followStored } from '../../storage/live/followStored'
import { getSelectedCashRegisterNumber } from '../selectedCashier'
import { getAllOpenRegisters } from './currentSession'
import { forgetTillCashier } from './session'

/**
 * With its drawer ends the choice of who sells in this window, wherever the drawer was closed: the next one may be
 * somebody else's.
 */
export async function leaveClosedDrawer(): Promise<void> {
  const { branch_id } = await getCurrentUserContext()
  const chosen = () => getSelectedCashRegisterNumber(branch_id)
  const number = chosen()
  if (!number || getGeneralSettings().skipCashRegistry) return
  const open = await getAllOpenRegisters()
  const isOpen = open.some(({ register_number }) => register_number === number)
  if (!isOpen && number === chosen()) forgetTillCashier()
}

export function followChosenDrawer(): () => void {
  leaveClosedDrawer().catch(error => console.warn('The chosen drawer could not be read:', error))
  return followStored(['cash_registers'], leaveClosedDrawer)
}
