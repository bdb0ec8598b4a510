/*
 * Picks a drawer's cash expenses out of its branch's rows and sorts them into two lists with
 * amounts in cents. Both lists are cut from one filtered, ordered array, so the same limits hold
 * for each. Every payment then gets its payee through the same `source` that gave the expenses.
 */
import { readCents } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { DrawerPayment, Payee } from '../../../common/register/posting'
import { recordReferencesRegister } from '../../../common/register/registers'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { firstText, plainText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { UserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { keyOf } from '../records/links'
import type { RecordOf } from '../records/recordOf'
import { readRowsSince } from '../records/recordsSince'
import { findShopRow } from '../records/shopRows'
import type { RegisterSession } from './session'

type Expense = RecordOf<'expenses'>
type Source = Pick<WriteTransaction, 'getAllByIndex'>

/**
 * Without `created_at` an expense counts from its `expense_date`.
 */
const timeOf = (expense: Expense) => getApiDateTimeMs(String(expense.created_at ?? expense.expense_date))

/** The salaries and supplier payments that the summary takes off a drawer's cash, oldest first, from `fromMs` on. */
export async function readDrawerPayments(
  register: RegisterSession,
  fromMs: number,
  context: UserContext,
  source: Source,
) {
  const openedMs = getApiDateTimeMs(register.opened_at)
  // Equal times are ordered by key, so that repeated reads give one order.
  const expenses = (await readRowsSince('expenses', Number(register.branch_id), openedMs, source))
    .filter(
      expense =>
        !expense.deleted_at &&
        recordReferencesRegister(expense, { ...register }) &&
        normalizePaymentMethod(expense.payment_method) === 'cash' &&
        readCents(expense.amount) > 0 &&
        timeOf(expense) >= fromMs,
    )
    .sort((a, b) => timeOf(a) - timeOf(b) || keyOf(a).localeCompare(keyOf(b)))

  // `Promise.all` keeps the order of the array, whichever payee is found first. An expense of
  // another category lands in neither list.
  const paymentsOf = (category: string, party: Party) =>
    Promise.all(
      expenses
        .filter(expense => plainText(expense.category) === category)
        .map(
          async (expense): Promise<DrawerPayment> => ({
            id: keyOf(expense),
            cents: readCents(expense.amount),
            payee: await payeeOf(expense, party, context, source),
          }),
        ),
    )
  return {
    salaries: await paymentsOf('salary', 'employee'),
    supplierPayments: await paymentsOf('supplier payment', 'supplier'),
  }
}

type Party = 'employee' | 'supplier'

/** Somebody whom the server does not know yet is named by his local id, and linked there when he arrives. */
async function payeeOf(
  expense: Expense,
  party: Party,
  context: UserContext,
  source: Source,
): Promise<Payee | null> {
  const named = expense[`${party}_id`]
  const id = isServerId(named) ? Number(named) : null
  // A named id that is no server id serves as the local one: "temp-a1" becomes "a1". With server
  // id 7 and no local id this stays empty, and 7 alone identifies the payee.
  const local_id = String(expense[`${party}_local_id`] || (!id && named) || '').replace(/^temp-/, '')
  if (!id && !local_id) return null
  const find = <K extends 'employees' | 'suppliers'>(kind: K) =>
    findShopRow(kind, { id, local_id }, context, source)
  const employee = party === 'employee' ? await find('employees') : null
  const supplier = party === 'supplier' ? await find('suppliers') : null
  const found = employee ?? supplier
  const name =
    party === 'employee'
      ? firstText(expense.employee_name, employee?.full_name, employee?.name, employee?.employee_code)
      : firstText(expense.vendor_name, expense.supplier_name, supplier?.supplier_name)
  // A supplier without a name gives no payee even if his id is known; an employee is still
  // returned by id.
  if (party === 'supplier' && !name) return null
  // The found row's ids go first: an expense that knows only "a1" gets id 12 once that row carries
  // it.
  return { id: (found && serverIdOf(found)) || id, localId: found?.local_id || local_id || null, name }
}
