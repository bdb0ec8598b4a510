import type { RegisterSession } from '../../data/registers/session'
import type { DailyRegister } from '../register/dailyRegister'

/**
 * Why it is asked who sells, and into which register: "enter" whenever that may have changed by itself, the others
 * because somebody wants to sell without a register, into another one, or has closed his.
 */
export type GateIntent = 'enter' | 'noSession' | 'change' | 'afterClose'

/** All that the decision depends on. */
export interface GateFacts {
  intent: GateIntent
  isOwnerOrAdmin: boolean
  /** Who locked the till. */
  lockedEmployeeId: number | null
  /** Cashiers work here, and none of them is signed in. */
  needsCashierLogin: boolean
  hasCashiers: boolean
  cashier: { employee_id: number } | null
  /** The open register of the signed-in cashier or member of staff, and why it cannot be used on this device. */
  ownRegister: RegisterSession | null
  ownRegisterFault: string | null
  /** The open register that was chosen on this device. */
  selectedRegister: RegisterSession | null
  currentSession: RegisterSession | null
  /** An open register of this account is of an employee whom the device does not know yet: he may have a PIN. */
  isOwnInDoubt: boolean
  /** Open ones that could be chosen. */
  openRegisters: readonly RegisterSession[]
  /** A register was closed on this device, and no other has been chosen here since. */
  wasClosedHere: boolean
  /** The register that opens by itself; null where somebody counts. */
  daily: DailyRegister | null
}

export type GateDecision =
  | { step: 'login'; lockedEmployeeId: number | null; message?: string }
  | { step: 'pickDrawer' | 'openRegister' }
  | { step: 'ready'; register: RegisterSession; dailyAction?: DailyRegister['action']; message?: string }
  /** No register, and nothing that the cashier could do about it here. */
  | { step: 'blocked'; message?: string }

const ONE_DRAWER = 'You sell into your own register. Close it first to open another one.'

/** What has to happen before the till may bill. The first rule that applies wins. */
export function decidePosGateStep(facts: GateFacts): GateDecision {
  const { isOwnerOrAdmin, cashier, ownRegister, ownRegisterFault, daily } = facts
  if (facts.lockedEmployeeId) return { step: 'login', lockedEmployeeId: facts.lockedEmployeeId }
  if (daily?.ok && daily.session) return { step: 'ready', register: daily.session, dailyAction: daily.action }
  if (daily?.blocked) return { step: 'blocked', message: daily.message }
  if (facts.hasCashiers && facts.needsCashierLogin) return { step: 'login', lockedEmployeeId: null }

  if (!isOwnerOrAdmin && cashier) {
    if (!ownRegister) return { step: 'openRegister' }
    if (!ownRegisterFault) return { step: 'ready', register: ownRegister }
    const message = ownRegisterFault
    return facts.hasCashiers
      ? { step: 'login', lockedEmployeeId: null, message }
      : { step: 'blocked', message }
  }

  const register = reusableRegister(facts)
  if (register) return { step: 'ready', register }
  // Staff have one drawer each: a float counted for another one would be refused.
  const only = isOwnerOrAdmin ? null : (facts.currentSession ?? ownRegister)
  if (facts.intent === 'change' && only) return { step: 'ready', register: only, message: ONE_DRAWER }
  const hasChoice = isOwnerOrAdmin ? facts.openRegisters.length > 0 : facts.isOwnInDoubt
  return { step: hasChoice ? 'pickDrawer' : 'openRegister' }
}

/** Whoever closed or left a register is asked for the next one, whatever the device remembers. */
function reusableRegister(facts: GateFacts): RegisterSession | null {
  const { intent, isOwnerOrAdmin, hasCashiers, cashier, ownRegister, selectedRegister, currentSession } =
    facts
  if (intent === 'change' || intent === 'afterClose') return null
  if (isOwnerOrAdmin && cashier && ownRegister) return ownRegister
  if (!cashier && selectedRegister) return selectedRegister
  // Whoever has closed his drawer here would sell on into one that he has at another till.
  if (isOwnerOrAdmin && !cashier && facts.wasClosedHere) return null
  // An owner among cashiers with PINs takes the drawer of one of them by choice only.
  const isHeldByOther = ({ employee_id }: RegisterSession) =>
    Boolean(employee_id) && (cashier ? Number(employee_id) !== cashier.employee_id : hasCashiers)
  // The one that this device remembers may have been closed on another, where the next one was opened.
  const found = [selectedRegister, currentSession, isOwnerOrAdmin ? null : ownRegister]
  return found.find(register => register && !isHeldByOther(register)) ?? null
}
