import { leaveClosedDrawer } from '../../data/registers/followChosenDrawer'
import { stampRegisterOpenedDeviceIfMissing } from '../../data/registers/openRegister'
import type { RegisterSession } from '../../data/registers/session'
import { clearSelectedCashier, setSelectedCashierFromSession } from '../../data/selectedCashier'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { isPosInBackground } from '../../foundation/performance'
import { clearSkipRegistryManuallyClosed } from '../register/dailyRegister'
import { describeRegisterError } from '../register/describeRegisterError'
import { isRegisterPromptHeld } from '../register/promptHold'
import { showTillFault, showTillToast } from '../screen/feedback'
import type { OpenLayer } from '../screen/layerNames'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { readPosCashierSession } from './cashierSession'
import { decidePosGateStep, type GateDecision, type GateIntent } from './gate'
import { collectPosGateFacts, isOwnDrawer } from './gateFacts'
import { untilCashiersAreHere } from './untilCashiersAreHere'

const MESSAGE_MS = 8000

/** The newest run of each till; what an older one finds out is out of date. */
const runs = new WeakMap<Till, { isAutomatic: boolean; hasMissedNews: boolean }>()

/** Tills that ask for a register because they found none, and not because somebody wants another one. */
const foundNone = new WeakMap<Till, OpenLayer | undefined>()

/**
 * Settles who sells and into which register: opens the dialog in which that is said, or lets the till bill. A run that
 * was overtaken by a newer one changes nothing.
 */
export async function runPosSessionGate(till: Till, intent: GateIntent, isAutomatic = false): Promise<void> {
  // The result of a close is being read.
  if (isRegisterPromptHeld() && intent !== 'afterClose') return
  const run = { isAutomatic, hasMissedNews: false }
  runs.set(till, run)
  const isNewest = () => till.isAlive() && runs.get(till) === run
  const decide = () => settle(till, intent, isNewest)
  try {
    await untilCashiersAreHere(() => {
      if (isNewest() && !isPosInBackground() && !isClosingRegister(till))
        openLayer(till, 'cashierSignIn', WAITING)
    })
    const decision = await decide().catch(decide)
    // Whoever counts his drawer is not interrupted by what happens elsewhere, and whoever left for another page meanwhile
    // is asked when he comes back.
    const isUnwanted = (isAutomatic && isClosingRegister(till)) || (dialogOf(decision) && isPosInBackground())
    if (isNewest() && !isUnwanted) {
      applyPosGateStep(till, decision)
      foundNone.set(till, intent === 'change' ? undefined : openingDialog(till))
    }
  } catch (error) {
    logCaughtError('Error checking cash register', error, { level: 'error' })
    // Nobody gets past a PIN because it could not be read who has one. Whoever wants to sell is asked again.
    if (isNewest()) applyPosGateStep(till, { step: 'blocked', message: describeRegisterError(error) })
  } finally {
    if (runs.get(till) === run) runs.delete(till)
  }
  if (run.hasMissedNews) await reconsiderOpening(till)
}

async function settle(till: Till, intent: GateIntent, isNewest: () => boolean): Promise<GateDecision> {
  await leaveClosedDrawer()
  const facts = await collectPosGateFacts(till, intent)
  const decision = decidePosGateStep(facts)
  if (!isNewest()) return decision
  const { step } = decision
  const change = step === 'login' ? 'signIn' : step === 'pickDrawer' ? 'drawer' : null
  till.setState({ registerChange: intent === 'change' ? change : null })
  if (step === 'openRegister' && facts.cashier) clearSelectedCashier()
  return step === 'ready' ? { ...decision, register: await activate(till, decision.register) } : decision
}

const isClosingRegister = (till: Till) =>
  till.getState().layers.some(layer => layer.name === 'cashRegister' && layer.data.mode === 'close')

/** Looks again because something may have changed by itself. What somebody is doing right now is left alone. */
export async function lookAgain(till: Till): Promise<void> {
  const current = runs.get(till)
  const { registerChange } = till.getState()
  if ((registerChange && !isGateOpen(till)) || (current && !current.isAutomatic)) return
  // Whoever left the till before he was asked for a change is asked now: nobody goes on under the former cashier.
  await runPosSessionGate(till, registerChange ? 'change' : 'enter', true)
}

/** Nobody sells into a cashier's drawer before it is known who has a PIN. */
const WAITING = { lockedEmployeeId: null, isWaiting: true }

const openingDialog = (till: Till) =>
  till
    .getState()
    .layers.find(
      layer =>
        layer.name === 'drawerSelection' || (layer.name === 'cashRegister' && layer.data.mode === 'open'),
    )

/**
 * Nobody is asked to choose or open a register that another window has opened for him, nor past a PIN that a new device has only
 * just heard of. The registers of others interrupt no count.
 */
export async function reconsiderOpening(till: Till): Promise<void> {
  const current = runs.get(till)
  if (current) current.hasMissedNews = true
  const isAsking = () => openingDialog(till) !== undefined && openingDialog(till) === foundNone.get(till)
  if (current || !isAsking()) return
  try {
    const facts = await collectPosGateFacts(till, 'enter')
    const { step } = decidePosGateStep(facts)
    // Counted here once more, the money of one drawer would stand in two.
    const hasOwn = step === 'pickDrawer' && facts.openRegisters.some(register => isOwnDrawer(till, register))
    if ((step === 'ready' || step === 'login' || hasOwn) && isAsking()) await lookAgain(till)
  } catch (error) {
    logCaughtError('Error checking cash register', error, { level: 'error' })
  }
}

async function activate(till: Till, register: RegisterSession): Promise<RegisterSession> {
  const stamped = await stampRegisterOpenedDeviceIfMissing(register).catch(error => {
    logCaughtError('The register could not be marked with this device', error)
    return register
  })
  setSelectedCashierFromSession(stamped, till.scope.branch_id)
  // The owner has his next drawer; a cashier's is not his.
  if (!readPosCashierSession()) clearSkipRegistryManuallyClosed(till.scope.branch_id)
  return stamped
}

const DAILY_NEWS: Partial<Record<string, string>> = {
  opened: 'Today’s register opened automatically',
  rolled: 'Previous day closed — today’s register is ready',
}

const DIALOGS = ['cashierSignIn', 'drawerSelection', 'cashRegister']

/** Its dialog is open, or is still being fetched and lets all keys through. */
export const isGateAsking = (till: Till) => till.getState().layers.some(({ name }) => DIALOGS.includes(name))

/** It has decided, and asks nothing now. */
export const isGateOpen = (till: Till) => till.getState().register.isOpen !== null && !isGateAsking(till)

/** Shows one dialog at most. One that is open already stays as it is, with what was typed into it. */
function applyPosGateStep(till: Till, decision: GateDecision): void {
  const session = decision.step === 'ready' ? decision.register : null
  const dialog = dialogOf(decision)
  till.setState(({ layers }) => {
    const others = layers.filter(({ name }) => !DIALOGS.includes(name))
    return { register: { isOpen: session !== null, session }, layers: dialog ? [...others, dialog] : others }
  })
  if (decision.step === 'blocked' && decision.message) showTillFault(decision.message, MESSAGE_MS)
  if (decision.step !== 'ready') return
  const news = decision.message ?? DAILY_NEWS[decision.dailyAction ?? '']
  if (news) showTillToast(news, decision.message ? MESSAGE_MS : undefined)
}

function dialogOf(decision: GateDecision): OpenLayer | null {
  switch (decision.step) {
    case 'login': {
      const { lockedEmployeeId, message } = decision
      return { name: 'cashierSignIn', data: { lockedEmployeeId, message } }
    }
    case 'pickDrawer':
      return { name: 'drawerSelection', data: undefined }
    case 'openRegister':
      return { name: 'cashRegister', data: { mode: 'open' } }
    default:
      return null
  }
}
