/*
 * Checks the gate's decision as a table: each row names a situation, gives the facts and states
 * the expected step. The facts are plain data, so no storage, server or till is needed. Rows start
 * from the owner or staff facts and override only what matters to them, which means that a changed
 * default there shifts the meaning of many rows.
 */
import { expect, test } from 'vitest'
import { decidePosGateStep, type GateFacts } from './gate'

/**
 * Without an employee_id the register is tied to no particular cashier, so it can also be expected
 * for one who is signed in.
 */
const register = (register_number: string, employee_id: number | null = null) => ({
  register_number,
  employee_id,
})
/**
 * Its 31 is the id of the signed-in cashier below, which makes this register his own.
 */
const own = register('own', 31)
const saved = register('saved')
/**
 * With 32 it belongs to somebody else: when it is the selected one and cashier 31 is signed in,
 * the gate must pass over it and take the saved current session.
 */
const others = register('others', 32)
const cashier = { employee_id: 31 }
/**
 * Given as the fault of the own register and expected back unchanged as the message, both at the
 * login and at the blocked step.
 */
const away = 'This register is open on another device.'

/** An owner without cashiers who enters a till where nothing is open. */
const owner: GateFacts = {
  intent: 'enter',
  isOwnerOrAdmin: true,
  lockedEmployeeId: null,
  needsCashierLogin: false,
  hasCashiers: false,
  cashier: null,
  ownRegister: null,
  ownRegisterFault: null,
  selectedRegister: null,
  currentSession: null,
  isOwnInDoubt: false,
  openRegisters: [],
  wasClosedHere: false,
  daily: null,
}
/** A cashier who signed in with a PIN on a device of the staff. */
const staff: GateFacts = { ...owner, isOwnerOrAdmin: false, hasCashiers: true, cashier }

/**
 * The const assertion keeps true and 'opened' as literal types; widened to boolean and string they
 * might no longer fit the type of the daily fact.
 */
const opened = { ok: true, action: 'opened', session: own } as const
/**
 * Rows about a lock replace the null, since the login step must name the employee whose PIN is
 * required.
 */
const login = { step: 'login', lockedEmployeeId: null }
const ready = (which: object) => ({ step: 'ready', register: which })

// Several rows set competing facts to pin down which one wins. In the first, a lock of employee 31
// meets a daily register that has opened, and login is expected; in the second the lock is gone,
// and the same daily register leads to ready although a login is needed.
test.each<[string, GateFacts, object]>([
  [
    'a lock stands above everything',
    { ...staff, lockedEmployeeId: 31, daily: opened },
    { ...login, lockedEmployeeId: 31 },
  ],
  [
    'the register that opens by itself asks nobody',
    { ...staff, needsCashierLogin: true, daily: opened },
    { ...ready(own), dailyAction: 'opened' },
  ],
  [
    'it could not open',
    { ...owner, daily: { ok: false, blocked: true, message: 'No.' } },
    { step: 'blocked', message: 'No.' },
  ],
  [
    'closed by hand, it leaves the choice to people',
    { ...owner, daily: { ok: false }, openRegisters: [saved] },
    { step: 'pickDrawer' },
  ],
  [
    'an owner who has closed his drawer here chooses the next one, also where another of his is open elsewhere',
    { ...owner, currentSession: saved, openRegisters: [saved], wasClosedHere: true },
    { step: 'pickDrawer' },
  ],
  ['cashiers sign in, the owner too', { ...owner, hasCashiers: true, needsCashierLogin: true }, login],
  [
    'a register that is open elsewhere',
    { ...staff, ownRegister: own, ownRegisterFault: away },
    { ...login, message: away },
  ],
  [
    'the same where nobody else could sign in',
    { ...staff, hasCashiers: false, ownRegister: own, ownRegisterFault: away },
    { step: 'blocked', message: away },
  ],
  ['a cashier has his own register', { ...staff, ownRegister: own, intent: 'change' }, ready(own)],
  [
    'a cashier without one opens one, whatever was chosen before him',
    { ...staff, selectedRegister: saved, openRegisters: [saved] },
    { step: 'openRegister' },
  ],
  [
    'a cashier on a device of the owner',
    { ...owner, cashier, ownRegister: own, currentSession: saved },
    ready(own),
  ],
  ['what was chosen stays', { ...owner, selectedRegister: saved, currentSession: own }, ready(saved)],
  [
    'the chosen one is another cashier’s',
    { ...owner, cashier, selectedRegister: others, currentSession: saved },
    ready(saved),
  ],
  [
    'all are other cashiers’',
    { ...owner, cashier, currentSession: others, openRegisters: [others] },
    { step: 'pickDrawer' },
  ],
  [
    'somebody wants another one',
    { ...owner, intent: 'change', currentSession: saved, openRegisters: [saved] },
    { step: 'pickDrawer' },
  ],
  [
    'staff have one drawer each',
    { ...owner, isOwnerOrAdmin: false, intent: 'change', currentSession: own, openRegisters: [own] },
    { ...ready(own), message: expect.any(String) },
  ],
  [
    'staff whose register was closed on one device and the next one opened there',
    { ...owner, isOwnerOrAdmin: false, ownRegister: own, openRegisters: [own] },
    ready(own),
  ],
  [
    'staff of whose open register it is not known yet whether a cashier with a PIN holds it',
    { ...owner, isOwnerOrAdmin: false, isOwnInDoubt: true, openRegisters: [own] },
    { step: 'pickDrawer' },
  ],
  [
    'after a close the next one is asked for',
    { ...owner, intent: 'afterClose', currentSession: saved },
    { step: 'openRegister' },
  ],
  ['nothing is open', owner, { step: 'openRegister' }],
  [
    'staff without PINs',
    { ...owner, isOwnerOrAdmin: false, openRegisters: [others] },
    { step: 'openRegister' },
  ],
])('%s', (_, facts, decision) => {
  // toEqual ignores keys that are undefined, so a decision may carry an undefined message, but a
  // message with text that the row does not expect fails it.
  expect(decidePosGateStep(facts)).toEqual(decision)
})
