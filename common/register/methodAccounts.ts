import { readCents, toCents, toRupees } from '../money'
import type { AnyPaymentMethod, Deductions, ExtraAccount } from '../records/fields/paymentMethods'
import { readNumber } from '../text/numbers'
import { readStoredList } from '../text/storedJson'

/** Every branch has these, in this order. */
export const BUILT_IN_METHODS = [
  { method_code: 'cash', method_name: 'Cash', method_icon: '💵', shortcut: '.' },
  { method_code: 'card', method_name: 'Card', method_icon: '💳', shortcut: '/' },
  { method_code: 'credit_sale', method_name: 'Credit Sale', method_icon: '📝', shortcut: '*' },
] as const

/** What the till offers when it cannot read the branch's own methods. */
export const USUAL_METHODS = [
  ...BUILT_IN_METHODS,
  { method_code: 'bank_transfer', method_name: 'Bank', method_icon: '🏦' },
] as const

/** The payment dialog offers these to every shop, whatever keys it has set up. */
export const RARE_METHODS = [
  { method_code: 'bank_transfer', method_name: 'Bank Transfer', method_icon: '🏦' },
  { method_code: 'mobile_payment', method_name: 'Mobile Payment', method_icon: '📱' },
  { method_code: 'other', method_name: 'Other', method_icon: '💰' },
] as const

/** The same on the server and on every device, so that they all mean one record. */
export const builtInMethodId = (branchId: number, code: string) => `payment-method-${branchId}-${code}`

const isSet = (flag: unknown) => flag === true || flag === 1 || flag === '1'

/** The server id of the account that gets a method's takings; 0 without one. */
export const linkedAccountId = (holder: AnyPaymentMethod) =>
  Math.max(0, readNumber(holder.ledger_account_id) ?? 0)

export const mainDeductionsOf = (cash: AnyPaymentMethod): Deductions => ({
  deduct_salary: isSet(cash.primary_deduct_salary),
  deduct_supplier_payment: isSet(cash.primary_deduct_supplier_payment),
})

/** Each account once, as its first entry has it. */
export function parseExtraLedgerAccounts(cash: AnyPaymentMethod): ExtraAccount[] {
  const extras = new Map<number, ExtraAccount>()
  for (const entry of readStoredList<Partial<ExtraAccount>>(cash.extra_ledger_accounts)) {
    const id = linkedAccountId(entry)
    const cents = readCents(entry.fixed_amount)
    if (!id || extras.has(id)) continue
    extras.set(id, {
      ledger_account_id: id,
      fixed_amount: cents > 0 ? toRupees(cents) : null,
      deduct_salary: isSet(entry.deduct_salary),
      deduct_supplier_payment: isSet(entry.deduct_supplier_payment),
    })
  }
  return [...extras.values()]
}

/** From 0, which is none, to 100, with two decimals. */
export function normalizeCommissionPercent(percent: unknown): number {
  return Math.min(100, Math.max(0, readCents(percent) / 100))
}

/** What the provider of a method keeps of its takings. */
export const commissionCentsOf = (grossCents: number, percent: number) =>
  toCents((grossCents * percent) / 10_000)
