import { getCurrentUserContext } from '../../auth/scope'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { followStored } from '../../storage/live/followStored'
import { getSelectedCashRegisterNumber } from '../selectedCashier'
import { getAllOpenRegisters, getRegisterHistory } from './currentSession'
import { forgetTillCashier, type RegisterSession } from './session'

/**
 * With its drawer ends the choice of who sells in this window, wherever the drawer was closed: the next one may be
 * somebody else's.
 */
export async function leaveClosedDrawer(): Promise<void> {
  const { branch_id } = await getCurrentUserContext()
  const chosen = () => getSelectedCashRegisterNumber(branch_id)
  const number = chosen()
  if (!number || getGeneralSettings().skipCashRegistry) return
  const isChosen = ({ register_number }: RegisterSession) => register_number === number
  if ((await getAllOpenRegisters()).some(isChosen)) return
  // One that is not stored here may still be open: the data of this device may just be loading anew.
  const isClosed = (await getRegisterHistory(Number.POSITIVE_INFINITY)).some(isChosen)
  if (isClosed && number === chosen()) forgetTillCashier()
}

export function followChosenDrawer(): () => void {
  leaveClosedDrawer().catch(error => console.warn('The chosen drawer could not be read:', error))
  return followStored(['cash_registers'], leaveClosedDrawer)
}
