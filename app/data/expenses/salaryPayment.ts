import { readCents } from '../../../common/money'
import type { Repayment } from '../../../common/records/fields/payroll'
import { Refusal } from '../../../common/refusal'
import { plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { serverIdOf } from '../../storage/database/records'
import { isLinked } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import type { Records } from '../records/saveRecords'
import type { Expense } from './expenses'

// A salary paid from the drawer is also an advance on the employee's next pay. All of this runs in the expense's transaction.

type Payment = RecordOf<'salary_payments'>
type Paid = Pick<
  Expense,
  'category' | 'amount' | 'employee_id' | 'employee_local_id' | 'employee_name' | 'expense_date'
>

const paysEmployee = (expense: Paid) =>
  plainText(expense.category) === 'salary' && Boolean(expense.employee_id || expense.employee_local_id)

const paymentFields = (expense: Paid) => ({
  employee_id: expense.employee_id ?? null,
  employee_local_id: expense.employee_local_id ?? null,
  employee_name: expense.employee_name ?? '',
  advance_payment: expense.amount,
})

const referenceTo = (payment: Payment) => serverIdOf(payment) || `temp-${payment.local_id}`
const idIn = (reference: unknown) => String(reference).replace(/^temp-/, '')

/** Gives the reference for the expense; null where it pays no employee. */
export async function createPayment(records: Records, expense: Paid) {
  if (!paysEmployee(expense)) return null
  const { expense_date: created_at } = expense
  return referenceTo(
    await records.create('salary_payments', { ...paymentFields(expense), ...(created_at && { created_at }) }),
  )
}

/** Makes, changes or removes the payment as the edit asks, and gives what the expense must store of it. */
export async function followWithPayment(
  records: Records,
  before: Expense,
  after: Paid,
): Promise<Pick<Expense, 'salary_payment_ref'>> {
  if (!paysEmployee(after)) {
    await removePayment(records, before)
    return before.salary_payment_ref ? { salary_payment_ref: null } : {}
  }
  const payment = await findPayment(records, before)
  if (!payment && before.salary_payment_ref) throw new Refusal('Salary payment not found')
  if (!payment) return { salary_payment_ref: await createPayment(records, after) }
  await records.update('salary_payments', payment, paymentFields(after))
  return before.salary_payment_ref ? {} : { salary_payment_ref: referenceTo(payment) }
}

/** One that has not reached this device yet is removed by the server. */
export async function removePayment(records: Records, expense: Expense): Promise<void> {
  const payment = await findPayment(records, expense)
  if (payment) await records.remove('salary_payments', payment)
}

async function findPayment(records: Records, expense: Expense): Promise<Payment | null> {
  if (expense.salary_payment_ref) return records.get('salary_payments', idIn(expense.salary_payment_ref))
  return paysEmployee(expense) ? guessPayment(records, expense) : null
}

/** Older salaries name no payment: his newest of that amount, unless another expense or a loan's installment owns it. */
async function guessPayment(records: Records, expense: Expense): Promise<Payment | null> {
  const installments = (await records.list('employee_loans')).flatMap(loan =>
    readStoredList<Repayment>(loan.repayments),
  )
  const owned = new Set([
    ...(await records.list('expenses')).map(other => idIn(other.salary_payment_ref)),
    ...installments.map(installment => idIn(installment.advance_payment_ref)),
  ])
  const employee = { id: expense.employee_id, local_id: expense.employee_local_id }
  const [newest = null] = (await records.list('salary_payments'))
    .filter(
      payment =>
        isLinked(payment, 'employee_id', employee) &&
        readCents(payment.advance_payment) === readCents(expense.amount) &&
        ![serverIdOf(payment), payment.local_id].some(id => id && owned.has(String(id))),
    )
    .sort((a, b) => b.updated_at.localeCompare(a.updated_at))
  return newest
}
