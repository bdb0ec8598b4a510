import { readCents, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { recordReferencesRegister } from '../../../common/register/registers'
import type { SaleRegisterSession } from '../../../common/sale/records'
import { firstText, plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { formatBusinessDateYmd, getApiDateTimeMs, nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import type { RecordOf } from '../records/listRecords'
import { readRowsSince } from '../records/recordsSince'
import { saveRecords } from '../records/saveRecords'
import { getCurrentSession } from '../registers/currentSession'

export type Expense = RecordOf<'expenses'>

interface ExpenseInput {
  category: string
  amount: number
  notes: string
}

export const expenseCreatedMs = (expense: Expense) =>
  getApiDateTimeMs(expense.created_at || expense.expense_date) || 0

export const expenseCategoryLabel = (expense: Expense) => expense.category || 'Expense'

export const expenseNotes = (expense: Expense) => firstText(expense.notes, expense.description)

export const expensePaymentMethod = (expense: Expense) => plainText(expense.payment_method) || 'cash'

/** The category, and for a salary or a supplier's payment who got it. */
export function expenseDisplayLabel(expense: Expense, employeeNames: ReadonlyMap<number, string>): string {
  const label = expenseCategoryLabel(expense)
  const person = {
    salary: firstText(expense.employee_name, employeeNames.get(Number(expense.employee_id))),
    'supplier payment': firstText(expense.vendor_name),
  }[plainText(label)]
  return typeof person === 'string' && person ? `${label} · ${person}` : label
}

/** Newest first. */
export async function listRegisterExpenses(session: SaleRegisterSession): Promise<Expense[]> {
  const openedAt = getApiDateTimeMs(session.opened_at)
  const rows = await readRowsSince<Expense>('expenses', Number(session.branch_id), openedAt)
  return rows
    .filter(row => !row.deleted_at && recordReferencesRegister({ ...row }, { ...session }))
    .sort((a, b) => expenseCreatedMs(b) - expenseCreatedMs(a))
}

function cleaned({ category, amount, notes }: ExpenseInput): ExpenseInput {
  if (readCents(amount) <= 0) throw new Refusal('Please enter a valid amount')
  return { category, amount: toRupees(readCents(amount)), notes: notes.trim() }
}

/** Cash out of the register that is open here. */
export async function createExpense(input: ExpenseInput): Promise<Expense> {
  const [session, { branch_id, user_id }] = await Promise.all([getCurrentSession(), getCurrentUserContext()])
  const register = session?.register_number
  if (!register) throw new Refusal('No register is open. Open one to pay an expense from it.')
  const day = formatBusinessDateYmd().replaceAll('-', '')
  const mark = Math.random().toString(36).slice(2, 6).padEnd(4, '0').toUpperCase()
  return saveRecords(records =>
    records.create('expenses', {
      ...cleaned(input),
      cash_register_id: register,
      register_id: register,
      register_number: register,
      cashier_id: readNumber(session.cashier_id) ?? user_id,
      expense_number: `EXP-${branch_id}-${day}-${mark}`,
      expense_date: nowIsoUtc(),
      payment_method: 'cash',
    }),
  )
}

export const updateExpense = (expense: Expense, input: ExpenseInput) =>
  saveRecords(records => records.update('expenses', expense, cleaned(input)))

export const deleteExpense = (expense: Expense) => saveRecords(records => records.remove('expenses', expense))
