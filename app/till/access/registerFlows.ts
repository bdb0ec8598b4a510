import { getAllOpenRegisters, getCurrentSession } from '../../data/registers/currentSession'
import { wasRecalledHere } from '../../data/registers/registerChange'
import type { RegisterSession } from '../../data/registers/session'
import { clearSelectedCashier, setSelectedCashierFromSession } from '../../data/selectedCashier'
import { clearSkipRegistryManuallyClosed, markSkipRegistryManuallyClosed } from '../register/dailyRegister'
import { showTillFault, showTillToast } from '../screen/feedback'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import {
  clearPosCashier,
  readPosCashierLock,
  readPosCashierSession,
  temporaryLogoffPosCashier,
} from './cashierSession'
import { clearRegisterDateMismatchDismiss } from './followRegisterAge'
import { findSelected, isOwnDrawer } from './gateFacts'
import { lookAgain, runPosSessionGate } from './runGate'

// What the till does with the outcome of its dialogs about cashier and register.

/** The sign-in stays on the screen until it is known what comes next. A lock that was taken away keeps its register. */
export async function enterAsCashier(till: Till, wasLocked: boolean): Promise<void> {
  if (!wasLocked && !(await hasChosenOwnDrawer(till))) clearSelectedCashier()
  await runPosSessionGate(till, till.getState().registerChange ? 'change' : 'enter')
}

/** Whoever has several goes on in that of this till. */
async function hasChosenOwnDrawer(till: Till): Promise<boolean> {
  const chosen = findSelected(await getAllOpenRegisters(), till.scope.branch_id)
  const cashier = readPosCashierSession()
  if (!chosen || !cashier) return chosen !== null && (isOwnDrawer(till, chosen) || wasRecalledHere(chosen))
  return Number(chosen.employee_id) === Number(cashier.employee_id)
}

/** Without a cashier nobody sells here, so the till is left. */
export function cancelSignIn(till: Till): void {
  closeLayer(till, 'cashierSignIn')
  leaveTill(till)
}

/** The cashier goes away for a while; his PIN brings back the till as it was. */
export function lockTill(till: Till): void {
  if (!temporaryLogoffPosCashier()) return
  openLayer(till, 'cashierSignIn', { lockedEmployeeId: readPosCashierLock()?.employee_id ?? null })
}

function leaveTill(till: Till): void {
  till.setState({ registerChange: null })
  till.leave()
}

/** A drawer was chosen among the open ones. */
export async function takeDrawer(till: Till, register: RegisterSession): Promise<void> {
  setSelectedCashierFromSession(register, till.scope.branch_id)
  const current = await getCurrentSession()
  closeLayer(till, 'drawerSelection')
  if (current && current.register_number === register.register_number)
    return sellInto(till, current, 'Drawer selected successfully!')
  showTillFault('Register not found. Please open a register first.')
  // It was closed since the list was drawn, and the next one may be open: counted once more, one drawer would be two.
  await runPosSessionGate(till, till.getState().registerChange ? 'change' : 'enter')
}

/** Into which a till sold before somebody wanted a new register. */
const former = new WeakMap<Till, RegisterSession | null>()

/** While the float is counted, no look at the former register may end the count. */
export function openNewRegister(till: Till): void {
  former.set(till, till.getState().register.session)
  openLayer(till, 'cashRegister', { mode: 'open' })
  closeLayer(till, 'drawerSelection')
  till.setState({ registerChange: 'drawer', register: { isOpen: false, session: null } })
}

/** Whoever only wanted another register goes on with the one that he had. */
export async function cancelDrawerChoice(till: Till): Promise<void> {
  const current = till.getState().registerChange ? await getCurrentSession().catch(() => null) : null
  closeLayer(till, 'drawerSelection')
  if (current) till.setState({ registerChange: null, register: { isOpen: true, session: current } })
  else leaveTill(till)
}

/** Nobody gets into a drawer that he had not chosen before: it may be a cashier's with a PIN. */
async function cancelNewRegister(till: Till): Promise<void> {
  const { registerChange } = till.getState()
  const current = registerChange ? await getCurrentSession().catch(() => null) : null
  if (!registerChange) {
    // He has no drawer here, and the next one signs in for himself.
    clearPosCashier()
    return leaveTill(till)
  }
  till.setState({ registerChange: null })
  if (current && current.register_number === former.get(till)?.register_number)
    till.setState({ register: { isOpen: true, session: current } })
  else await runPosSessionGate(till, 'enter')
}

export function completeRegisterOpen(till: Till, register: RegisterSession): void {
  closeLayer(till, 'cashRegister')
  sellInto(till, register, 'Register opened successfully!')
}

function sellInto(till: Till, register: RegisterSession, news: string): void {
  // Somebody wants to sell today, so that the register may open by itself again.
  clearSkipRegistryManuallyClosed(till.scope.branch_id)
  till.setState({ registerChange: null, register: { isOpen: true, session: register } })
  showTillToast(news)
}

export function cancelRegisterDialog(till: Till, mode: 'open' | 'close'): void {
  closeLayer(till, 'cashRegister')
  if (till.getState().register.isOpen) till.setState({ registerChange: null })
  else if (mode === 'open') void cancelNewRegister(till)
  // Somebody else has closed it while it was counted.
  else void lookAgain(till)
}

/** The next one at this till starts clean, also when the window is left or loaded anew over the report of the close. */
export function forgetClosedRegister(till: Till): void {
  markSkipRegistryManuallyClosed(till.scope.branch_id)
  clearRegisterDateMismatchDismiss()
  clearSelectedCashier()
  clearPosCashier()
}

export async function handleAfterRegisterClosed(till: Till): Promise<void> {
  forgetClosedRegister(till)
  closeLayer(till, 'cashRegister')
  await runPosSessionGate(till, 'afterClose')
}

/** Somebody wants to sell into another register, and signs in for it. Until he has chosen one, the former one stays. */
export async function startChangeRegisterFlow(till: Till): Promise<void> {
  closeLayer(till, 'settings')
  clearPosCashier()
  till.setState({ registerChange: 'drawer' })
  await runPosSessionGate(till, 'change')
}
