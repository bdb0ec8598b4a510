import { CREDIT_SALE } from '../../../common/customers/credit'
import type { PaymentMethodFields } from '../../../common/records/fields/paymentMethods'
import { BUILT_IN_METHODS, builtInMethodId, USUAL_METHODS } from '../../../common/register/methodAccounts'
import { plainText } from '../../../common/text/cleanText'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'

/** A way in which a sale of this branch can be paid, complete. */
export interface PaymentMethod extends PaymentMethodFields {
  server_id?: number | null
  id?: number | string | null
  local_id?: string | null
  method_icon: string
  display_order: number
  is_active: boolean
}

type Usual = Pick<PaymentMethod, 'method_code' | 'method_name' | 'method_icon' | 'shortcut'>

const usual = (method: Usual, display_order: number): PaymentMethod => ({
  ...method,
  display_order,
  is_active: true,
})

export const FALLBACK_METHODS: readonly PaymentMethod[] = USUAL_METHODS.map(usual)

export const codeOf = (code: unknown) => plainText(code)

/** These belong to every branch and can be neither removed nor switched off. */
export function isRequiredPosPaymentMethod(code: unknown): boolean {
  return BUILT_IN_METHODS.some(method => method.method_code === codeOf(code))
}

/** Amounts and item codes begin with digits, the others are commands: as a shortcut they would pay in the middle of it. */
export const isTakenAtTill = (shortcut: string) => /^[\d,+=_%@&#-]/.test(shortcut.trim())

const isOn = (value: unknown) => value !== false && value !== 0 && value !== '0'

/**
 * The methods of a branch in order, the built-in ones always among them. Those that nobody has changed yet are not
 * stored: they have the same local id on every device, so that the first change of each makes one record.
 */
export function listMethods(rows: readonly TableRow[], branchId: number): PaymentMethod[] {
  const stored = new Map<string, TableRow>()
  for (const row of rows) {
    const code = codeOf(row.method_code)
    const held = stored.get(code)
    if (code && (!held || serverIdOf(row) > serverIdOf(held))) stored.set(code, row)
  }
  const builtIn = BUILT_IN_METHODS.map((method, order) => ({
    ...usual(method, order),
    shortcut: null,
    local_id: builtInMethodId(branchId, method.method_code),
  }))
  const methods = new Map<string, PaymentMethod>(builtIn.map(method => [method.method_code, method]))
  for (const [code, row] of stored) {
    methods.set(code, {
      ...row,
      method_code: code,
      method_name: String(row.method_name || methods.get(code)?.method_name || code),
      method_icon: String(row.method_icon || methods.get(code)?.method_icon || '💵'),
      display_order: Number(row.display_order ?? methods.get(code)?.display_order ?? 0) || 0,
      is_active: isRequiredPosPaymentMethod(code) || isOn(row.is_active),
      shortcut: shortcutOf(row),
    })
  }
  return withUsualShortcuts([...methods.values()].sort((a, b) => a.display_order - b.display_order))
}

/** None where an older form has stored one that pays nothing. */
function shortcutOf(row: TableRow): string | null {
  const key = String(row.shortcut ?? '').trim()
  return key && !isTakenAtTill(key) ? key : null
}

/** "*" of the credit sales is free for a method of the shop's own; cash and card always have their keys. */
const givesUp = ({ method_code }: PaymentMethod, key: string | null) =>
  key === '*' && method_code === CREDIT_SALE

function withUsualShortcuts(methods: PaymentMethod[]): PaymentMethod[] {
  return methods.map(method => {
    const usual = BUILT_IN_METHODS.find(({ method_code }) => method_code === method.method_code)
    const key = method.shortcut ?? usual?.shortcut ?? null
    const isTaken = givesUp(method, key) && methods.some(other => other !== method && other.shortcut === key)
    return { ...method, shortcut: isTaken ? null : key }
  })
}

/** The method that this key pays by already. */
export const holderOfShortcut = (methods: readonly PaymentMethod[], shortcut: string) =>
  methods.find(method => method.shortcut === shortcut.trim() && !givesUp(method, method.shortcut))
