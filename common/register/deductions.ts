import { readCents, sumOf } from '../money'
import type { AnyPaymentMethod } from '../records/fields/paymentMethods'
import { linkedAccountId, mainDeductionsOf, parseExtraLedgerAccounts } from './methodAccounts'
import type { DrawerPayment, Posting } from './posting'

const KINDS = {
  salary: { flag: 'deduct_salary', type: 'Salary', label: 'Salary' },
  supplier: { flag: 'deduct_supplier_payment', type: 'Payment', label: 'Supplier payment' },
} as const

type Kind = keyof typeof KINDS

/** The one account that pays all of a kind: the first extra one that is ticked for it, else the main one if that is. */
export function payerOf(
  cash: AnyPaymentMethod,
  kind: Kind,
): { accountId: number; capCents: number | null } | null {
  const { flag } = KINDS[kind]
  const mainId = linkedAccountId(cash)
  const ticked = parseExtraLedgerAccounts(cash).filter(extra => extra[flag])
  const extra = ticked.find(one => one.ledger_account_id !== mainId)
  if (extra) return { accountId: extra.ledger_account_id, capCents: readCents(extra.fixed_amount) || null }
  // Money cannot overflow from the main account into itself, so it has no cap, even when it is listed as an extra.
  return ticked.length > 0 || mainDeductionsOf(cash)[flag] ? { accountId: mainId, capCents: null } : null
}

/** The rows for all payments of one kind in a session, and the transfer of what exceeds the payer's fixed amount. */
export function planExpenseDeductions(
  cash: AnyPaymentMethod,
  kind: Kind,
  payments: readonly DrawerPayment[],
  nameOf: (accountId: number) => string,
): Posting[] {
  const payer = payerOf(cash, kind)
  if (!payer) return []
  const { type, label } = KINDS[kind]
  const capCents = payer.capCents ?? Number.POSITIVE_INFINITY
  const paid = { fromAccountId: payer.accountId, method: 'Cash' }
  const postings: Posting[] = []
  let leftCents = capCents
  for (const { id, cents, payee } of payments) {
    const share = Math.min(cents, leftCents)
    leftCents -= share
    if (!payee) continue
    const key = `exp:${id}`
    const text = `Register close · ${label} · ${payee.name || label} · ${key}`
    postings.push({ ...paid, key, type, cents: share, payee, text })
  }

  const overCents = sumOf(payments, payment => payment.cents) - capCents
  if (overCents <= 0) return postings
  const toAccountId = linkedAccountId(cash)
  const key = `${kind}-overflow:${payer.accountId}`
  const way = `${nameOf(payer.accountId) || 'Account'} → ${nameOf(toAccountId) || 'Cash'}`
  const text = `Register close · ${label} overflow · ${way} · ${key}`
  return [...postings, { ...paid, key, type: 'Transfer', cents: overCents, toAccountId, text }]
}
