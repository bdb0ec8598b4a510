import { paymentMoves } from '../../../common/ledger/ledger'
import { isChequePaymentMethod } from '../../../common/ledger/vocabulary'
import { toCents, toRupees } from '../../../common/money'
import type { CustomerPaymentFields } from '../../../common/records/fields/customers'
import { Refusal } from '../../../common/refusal'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { firstText, plainText } from '../../../common/text/cleanText'
import { formatBusinessDateYmd, nowIsoUtc, toEpochMs } from '../../../common/time/time'
import { branchScopeId, getCurrentUserContext, getCurrentUserName, type UserContext } from '../../auth/scope'
import { moveBalances } from '../../storage/commits/ledger'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { createRecord } from '../records/createRecord'
import { linkTo } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import { idsOf, type RecordRef, type Records, saveRecords } from '../records/saveRecords'
import { findShopRow } from '../records/shopRows'
import { type FieldRules, tidyFields } from '../records/tidyFields'
import { getCurrentSession } from '../registers/currentSession'
import { listMethods } from '../registers/methodRules'
import { resolveCashRegisterIdentity } from '../registers/registerIdentity'
import type { RegisterSession } from '../registers/session'
import { type PosScope, requirePosWriteScope } from '../tillScope'
import { accountPaidBy, customerPaymentTypeFor } from './paymentTypes'

type Payment = RecordOf<'customer_payments'>
type Details =
  'payment_method' | 'payment_date' | 'reference_number' | 'notes' | 'check_number' | 'cheq_status'

interface NewPayment extends Pick<CustomerPaymentFields, Details | 'sale_id' | 'sale_number' | 'account_id'> {
  /** The customer, or one of his ids. */
  customer_id: RecordRef
  amount: number
  /** Taken at the open register, or this one: cash lies in its drawer, also cash that was first entered as something else. */
  link_register?: boolean | RegisterSession
  _scope?: PosScope
}

export type PaymentChanges = Pick<CustomerPaymentFields, Details | 'bank_name' | 'pictures'> & {
  amount?: number
}

/** The same payment again so soon is a key that was pressed twice. */
const DOUBLE_WITHIN_MS = 20_000

const textOrNull = (text: unknown) => firstText(text) || null

function amountOf(rupees: number): number {
  const cents = toCents(rupees)
  if (!Number.isFinite(cents) || cents <= 0) throw new Refusal('Payment amount must be greater than 0')
  return toRupees(cents)
}

/** The stored balance of the account that it went into, which is what an account without other records shows. */
const moveAccount = (tx: WriteTransaction, ...change: Parameters<typeof paymentMoves>) =>
  moveBalances(tx, paymentMoves(...change), nowIsoUtc())

async function drawerFieldsOf(drawer: NewPayment['link_register']) {
  if (!drawer) return null
  return resolveCashRegisterIdentity(drawer === true ? await getCurrentSession() : drawer)
}

/** Stores nothing for a `duplicate`, and answers with the payment that was just made. */
export async function createCustomerPayment(
  input: NewPayment,
): Promise<{ local_id: string | null; duplicate: boolean }> {
  if (!input.customer_id) throw new Refusal('Customer ID is required')
  const amount = amountOf(input.amount)
  const payment_method = input.payment_method || 'Cash'
  const [register, created_by_name] = await Promise.all([
    drawerFieldsOf(input.link_register).catch(() => null),
    getCurrentUserName(),
  ])
  const context = requirePosWriteScope(await getCurrentUserContext(), input._scope)
  if (!context.business_id) throw new Refusal('Business not configured')

  async function save(tx: WriteTransaction) {
    const customer = await findShopRow('customers', idsOf(input.customer_id), context, tx)
    if (!customer) throw new Refusal('Customer not found')
    const fields = {
      ...linkTo('customer_id', customer),
      customer_name: firstText(customer.customer_name, 'Unknown Customer'),
      amount,
      payment_method,
      payment_date: input.payment_date || formatBusinessDateYmd(),
      reference_number: textOrNull(input.reference_number),
      notes: textOrNull(input.notes),
      sale_id: input.sale_id ?? null,
      sale_number: textOrNull(input.sale_number),
      account_id: input.account_id ?? null,
      check_number: textOrNull(input.check_number),
      cheq_status: isChequePaymentMethod(payment_method) ? input.cheq_status || 'Pending' : null,
      ...register,
      created_by_name,
    } satisfies CustomerPaymentFields
    const double = await findDouble(tx, fields)
    if (double) return { local_id: double.local_id, duplicate: true }
    const made = createRecord(tx, 'customer_payments', fields, context)
    await moveAccount(tx, null, made)
    return { local_id: made.local_id, duplicate: false }
  }
  const failure = 'The payment could not be saved on this device'
  return writeTogether(['tables', 'outbox'], save, { durability: 'strict', failure })
}

/** Within the transaction, so that two presses and two windows see each other. */
async function findDouble(
  tx: WriteTransaction,
  payment: CustomerPaymentFields,
): Promise<Payment | undefined> {
  const same = ['amount', 'payment_method', 'reference_number', 'notes', 'check_number'] as const
  const lists = await Promise.all(
    (['customer_id', 'customer_local_id'] as const).map(index => {
      const id = payment[index]
      return id ? tx.getAllByIndex<Payment>('tables', index, id) : []
    }),
  )
  return lists
    .flat()
    .find(
      stored =>
        stored.pk.startsWith('customer_payment') &&
        !stored.deleted_at &&
        Math.abs(Date.now() - toEpochMs(stored.created_at)) < DOUBLE_WITHIN_MS &&
        same.every(name => plainText(stored[name]) === plainText(payment[name])),
    )
}

const CHANGE_RULES: FieldRules<PaymentChanges, CustomerPaymentFields> = {
  amount: amountOf,
  payment_method: typed => typed || undefined,
  payment_date: typed => typed || undefined,
  reference_number: textOrNull,
  notes: textOrNull,
  bank_name: textOrNull,
  check_number: textOrNull,
  cheq_status: typed => typed,
  pictures: typed => typed,
}

export async function updateCustomerPayment(reference: RecordRef, changes: PaymentChanges): Promise<void> {
  const [context, updated_by_name] = await Promise.all([getCurrentUserContext(), getCurrentUserName()])
  const { payment_method, cheq_status } = changes
  const fields = tidyFields(changes, CHANGE_RULES)
  // A photo alone is no edit: also those who may not edit add one to their payment.
  const isEdit = Object.entries(fields).some(([name, value]) => name !== 'pictures' && value !== undefined)
  await saveRecords(async (records, tx) => {
    const stored = await records.get('customer_payments', reference)
    if (!stored) throw new Refusal('Payment not found')
    // A cheque that turns out to be cash waits for no bank, and the other way round.
    if (
      payment_method &&
      isChequePaymentMethod(payment_method) !== isChequePaymentMethod(stored.payment_method)
    )
      fields.cheq_status = isChequePaymentMethod(payment_method) ? cheq_status || 'Pending' : null
    const isOtherMethod = payment_method && plainText(payment_method) !== plainText(stored.payment_method)
    const edited = await records.update('customer_payments', stored, {
      ...fields,
      ...(isOtherMethod && (await accountOf(payment_method, stored, records, context))),
      ...(isEdit && { updated_by: context.user_id, updated_by_name }),
    })
    await moveAccount(tx, stored, edited)
  })
}

/**
 * The account that the money would lie in, had the till taken it by this method. By a way that the till does not offer
 * it came where it lies already.
 */
async function accountOf(type: string, payment: Payment, records: Records, { branch_id }: UserContext) {
  if ((branchScopeId(payment) ?? branch_id) !== branch_id)
    throw new Refusal('This payment was taken in another branch. Change its method there.')
  const methods = listMethods(await records.list('pos_v3_payment_methods'), Number(branch_id))
  const offered = methods.filter(one => one.is_active && customerPaymentTypeFor(one) === type)
  if (new Set(offered.map(accountPaidBy)).size > 1)
    throw new Refusal(
      `${offered.map(one => one.method_name).join(' and ')} have different accounts. Delete this payment, and take it again at the till.`,
    )
  const [method] = offered
  const id = method && accountPaidBy(method)
  const isInAccount = Boolean(payment.account_id || payment.account_local_id)
  const isInDrawer = !isInAccount && normalizePaymentMethod(payment.payment_method) === 'cash'
  // A method without an account is taken at the till, so it can be put right here. But no money leaves its account so.
  const isLost = method ? isInAccount && !id : isInDrawer
  if (isLost && type !== 'Cash')
    throw new Refusal(
      'No account would get this money. Add the payment method in Settings → Payment Methods if it is missing there, and link it to an account in Settings → Accounts first.',
    )
  return method ? linkTo('account_id', id ? { id } : null) : {}
}

export function deleteCustomerPayment(reference: RecordRef): Promise<void> {
  return saveRecords(async (records, tx) => {
    const stored = await records.get('customer_payments', reference)
    if (!stored) throw new Refusal('Payment not found')
    await records.remove('customer_payments', stored)
    await moveAccount(tx, stored, null)
  })
}
