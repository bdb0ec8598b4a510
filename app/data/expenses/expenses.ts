/*
 * Reads expenses and words them for display: time, category, notes, payment method and label. Both
 * lists end in `forLists`, which sorts the rows and puts the payees' names into them. Those names
 * go into copies, and nothing is stored here.
 */
import { recordReferencesRegister } from '../../../common/register/registers'
import type { SaleRegisterSession } from '../../../common/sale/records'
import { firstText, plainText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import { employeeName } from '../employees/employees'
import { isLinked } from '../records/links'
import { listRecords, type RecordOf } from '../records/listRecords'
import { readRowsSince } from '../records/recordsSince'

export type Expense = RecordOf<'expenses'>

/**
 * New expenses carry these spellings and are matched by them exactly; the readers below compare
 * the `plainText` form, such as 'supplier payment'.
 */
export const SUPPLIER_PAYMENT = 'Supplier Payment'
export const SALARY = 'Salary'

/** As the record names them, in the order taken. */
export const expensePhotos = ({ photo_urls, photo_url }: Expense): string[] =>
  (Array.isArray(photo_urls) && photo_urls.length > 0 ? photo_urls : [photo_url]).flatMap(photo =>
    typeof photo === 'string' && photo ? [photo] : [],
  )

/**
 * Gives 0 where no time can be read, so that such an expense sorts last and the sort never meets
 * NaN.
 */
export const expenseCreatedMs = (expense: Expense) =>
  getApiDateTimeMs(expense.created_at || expense.expense_date) || 0

export const expenseCategoryLabel = (expense: Expense) => expense.category || 'Expense'

export const expenseNotes = (expense: Expense) => firstText(expense.notes, expense.description)

export const expensePaymentMethod = (expense: Expense) => plainText(expense.payment_method) || 'cash'

/** The category, and for a salary or a supplier's payment who got it. */
export function expenseDisplayLabel(expense: Expense): string {
  // The lookup knows two categories, so 'Others' finds nothing and stands alone. The check for a
  // string matters because categories can be typed freely: 'constructor' would find a function
  // that every object inherits.
  const label = expenseCategoryLabel(expense)
  const person = {
    salary: firstText(expense.employee_name),
    'supplier payment': firstText(expense.vendor_name),
  }[plainText(label)]
  return typeof person === 'string' && person ? `${label} · ${person}` : label
}

/** What the lists below are made of. */
export const EXPENSE_KINDS = ['expenses', 'employees', 'suppliers'] as const

/** All of the branch, newest first. */
export const listExpenses = async () => forLists(await listRecords('expenses'))

/** Newest first. */
export async function listRegisterExpenses(session: SaleRegisterSession): Promise<Expense[]> {
  const openedAt = getApiDateTimeMs(session.opened_at)
  // The time only narrows the read. Each row must also refer to this register, as others of the
  // branch may be open in the same hours.
  const rows = await readRowsSince('expenses', Number(session.branch_id), openedAt)
  return forLists(rows.filter(row => !row.deleted_at && recordReferencesRegister({ ...row }, { ...session })))
}

/** An employee is called as he is today, a supplier as he was when he was paid. */
async function forLists(expenses: Expense[]): Promise<Expense[]> {
  const isSalary = (expense: Expense) => plainText(expense.category) === 'salary'
  const lacksVendor = (expense: Expense) =>
    plainText(expense.category) === 'supplier payment' && !firstText(expense.vendor_name)
  // Employees and suppliers are read only if some expense needs a name from them.
  const employees = expenses.some(isSalary) ? await listRecords('employees') : []
  const suppliers = expenses.some(lacksVendor) ? await listRecords('suppliers') : []

  // Where nobody matches, the expense comes back as it is, so a salary keeps the name stored with
  // it.
  function withName(expense: Expense): Expense {
    const employee = isSalary(expense) && employees.find(one => isLinked(expense, 'employee_id', one))
    if (employee) return { ...expense, employee_name: employeeName(employee) }
    const supplier = lacksVendor(expense) && suppliers.find(one => isLinked(expense, 'supplier_id', one))
    return supplier ? { ...expense, vendor_name: firstText(supplier.supplier_name) } : expense
  }
  // Each time is worked out once per row, not again in every comparison.
  return expenses
    .map(expense => ({ expense, ms: expenseCreatedMs(expense) }))
    .sort((a, b) => b.ms - a.ms)
    .map(({ expense }) => withName(expense))
}
