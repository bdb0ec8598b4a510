import { readCents, sumOf, toRupees } from '../../../common/money'
import type { Deductions, ExtraAccount } from '../../../common/records/fields/paymentMethods'
import { Refusal } from '../../../common/refusal'
import {
  linkedAccountId,
  normalizeCommissionPercent,
  parseExtraLedgerAccounts,
} from '../../../common/register/methodAccounts'
import { getCurrentUserContext } from '../../auth/scope'
import { readRecordSetting } from '../../foundation/settingsStore'
import { lsColon } from '../../foundation/slot'
import { serverIdOf } from '../../storage/database/records'
import { listLocalAccounts } from '../ledger/accounts'
import { type Identified, keyOf } from '../records/links'
import { getAllOpenRegisters } from './currentSession'
import { codeOf, type PaymentMethod } from './methodRules'
import { getAllLocalPaymentMethods, type PaymentMethodInput, updatePaymentMethod } from './paymentMethods'
import { readFigures } from './summary'

let lastChange: Promise<unknown> = Promise.resolve()

/** In the order in which they were made, each of its own fields only: a quick second tick never undoes the first. */
function change(method: PaymentMethod, fields: () => PaymentMethodInput | Promise<PaymentMethodInput>) {
  const changed = lastChange.then(async () => updatePaymentMethod(keyOf(method), await fields()))
  lastChange = changed.catch(() => {}) // Its caller hears of it.
  return changed
}

function accountIdOf(accounts: readonly Identified[], accountKey: string): number {
  const account = accounts.find(one => keyOf(one) === accountKey)
  if (!account) throw new Refusal('Account not found')
  if (!serverIdOf(account))
    throw new Refusal('Account must be synced to server before linking (needs server id)')
  return serverIdOf(account)
}

/** `accountKey` is the account's `keyOf`; an empty one unlinks. */
export function linkPaymentMethodToAccount(method: PaymentMethod, accountKey: string) {
  return change(method, async () => ({
    ledger_account_id: accountKey ? accountIdOf(await listLocalAccounts(), accountKey) : null,
  }))
}

/** The methods whose takings, or a part of them, go into this account when a register closes. */
export async function listMethodsBookedInto(account: Identified): Promise<PaymentMethod[]> {
  const id = serverIdOf(account)
  const methods = id ? await getAllLocalPaymentMethods() : []
  return methods.filter(
    method =>
      method.is_active &&
      (linkedAccountId(method) === id ||
        parseExtraLedgerAccounts(method).some(extra => extra.ledger_account_id === id)),
  )
}

/** In rupees: what open registers took by it. It reaches the method's account when they close, and only if it still exists. */
export async function unbookedTakingsOf(method: PaymentMethod): Promise<number> {
  if (!linkedAccountId(method)) return 0
  const figures = await Promise.all((await getAllOpenRegisters()).map(register => readFigures(register)))
  return toRupees(sumOf(figures, one => readCents(one.paymentMethodsBreakdown[method.method_code])))
}

/** Null and 0 clear it. */
export function setPaymentMethodCommission(method: PaymentMethod, percent: number | null) {
  return change(method, () => {
    if (percent !== null && !(percent >= 0 && percent <= 100))
      throw new Refusal('Commission must be between 0 and 100')
    return { commission_percent: normalizeCommissionPercent(percent) || null }
  })
}

/** A flag that is not given stays as it is. */
export function setCashPrimaryDeductionFlags(method: PaymentMethod, flags: Partial<Deductions>) {
  return change(method, () => {
    if (method.method_code !== 'cash')
      throw new Refusal('Primary deduction flags are only supported for Cash')
    return Object.fromEntries(Object.entries(flags).map(([flag, isSet]) => [`primary_${flag}`, isSet]))
  })
}

/** An extra account of the cash as the settings edit it. */
export interface ExtraAccountRow extends Omit<ExtraAccount, 'ledger_account_id'> {
  accountKey: string
}

/** Replaces the whole list. Rows without an account are left out, and of two with one account the first counts. */
export function saveCashExtraLedgerAccounts(method: PaymentMethod, rows: readonly ExtraAccountRow[]) {
  return change(method, async () => {
    if (method.method_code !== 'cash') throw new Refusal('Extra ledger accounts are only supported for Cash')
    const accounts = await listLocalAccounts()
    const extras = new Map<number, ExtraAccount>()
    for (const { accountKey, fixed_amount, deduct_salary, deduct_supplier_payment } of rows) {
      const id = accountKey ? accountIdOf(accounts, accountKey) : 0
      if (!id || extras.has(id)) continue
      if (fixed_amount !== null && !(readCents(fixed_amount) > 0))
        throw new Refusal('Fixed amount must be a positive number or left empty')
      extras.set(id, {
        ledger_account_id: id,
        fixed_amount: toRupees(readCents(fixed_amount)) || null,
        deduct_salary,
        deduct_supplier_payment,
      })
    }
    return { extra_ledger_accounts: [...extras.values()] }
  })
}

/** Moves the links that older versions kept on the device onto the methods. One that cannot be made yet stays. */
export async function migrateLegacyPaymentMethodAccounts(): Promise<void> {
  try {
    const { business_id, branch_id } = await getCurrentUserContext()
    const setting = lsColon(`paymentMethodAccounts:${business_id ?? 0}_${branch_id ?? 0}`)
    const links = Object.entries(readRecordSetting(setting))
    if (links.length === 0) return
    const [methods, accounts] = await Promise.all([getAllLocalPaymentMethods(), listLocalAccounts()])
    const left: typeof links = []
    for (const [code, accountKey] of links) {
      const method = methods.find(one => one.method_code === codeOf(code))
      if (method && linkedAccountId(method)) continue
      const account = accounts.find(one => keyOf(one) === String(accountKey) && serverIdOf(one))
      if (method && account) await linkPaymentMethodToAccount(method, keyOf(account))
      else left.push([code, accountKey])
    }
    if (left.length > 0) localStorage.setItem(setting, JSON.stringify(Object.fromEntries(left)))
    else localStorage.removeItem(setting)
  } catch (error) {
    console.warn('[paymentMethodAccountsService] legacy migration skipped:', error)
  }
}
