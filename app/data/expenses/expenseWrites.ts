/*
 * Creates, edits and deletes expenses together with the salary payment that a salary expense
 * brings with it. The input is checked and turned into record fields first, and the open register
 * is looked up. Then `saveRecords` runs a callback in which the expense and its payment are
 * written through the same `records`, so that they succeed or fail as one.
 */
import { readCents, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { formatBusinessDateYmd, getApiDateTimeMs, nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { type Identified, linkTo } from '../records/links'
import { saveRecords } from '../records/saveRecords'
import { getOfficeDrawer } from '../registers/currentSession'
import { type Expense, SALARY, SUPPLIER_PAYMENT } from './expenses'
import { createPayment, followWithPayment, removePayment } from './salaryPayment'

/** The employee who got a salary, or the supplier who got a payment. */
export interface Payee extends Identified {
  name: string
}

export interface ExpenseInput {
  category: string
  amount: number | null
  notes: string
  /** Belongs to the category: in an edit the two come together. */
  payee?: Payee | null
  /** New ones are embedded; the push uploads them. */
  photos?: string[]
}

/**
 * Gives both links and both names whatever the category, so that a change clears what the former
 * one left: from 'Salary' to 'Others' the employee's link and name are emptied. A category that
 * comes without its payee empties them too.
 */
function categoryFields(given: string, payee: Payee | null | undefined) {
  const category = given.trim()
  if (!category) throw new Refusal('Expense category is required')
  const employee = category === SALARY ? payee : null
  const supplier = category === SUPPLIER_PAYMENT ? payee : null
  return {
    category,
    ...linkTo('employee_id', employee),
    employee_name: employee?.name ?? '',
    ...linkTo('supplier_id', supplier),
    vendor_name: supplier?.name ?? '',
  }
}

/**
 * The check and the stored value both come from `readCents`, so what is stored is the very amount
 * that was found to be above zero.
 */
function checkedAmount(amount: number | null): number {
  if (readCents(amount) <= 0) throw new Refusal('Expense amount must be greater than 0')
  return toRupees(readCents(amount))
}

/**
 * The first photo also stands alone in `photo_url`. An empty list writes null to both fields,
 * which is how an edit takes the photos away.
 */
const photoFields = (photos: string[]) => ({
  photo_url: photos[0] ?? null,
  photo_urls: photos.length > 0 ? photos : null,
})

const registerFields = (number: string) => ({
  cash_register_id: number,
  register_id: number,
  register_number: number,
})

/** Cash out of the register that is open here. */
export async function createExpense(input: ExpenseInput): Promise<Expense> {
  const [drawer, { branch_id, user_id }] = await Promise.all([getOfficeDrawer(), getCurrentUserContext()])
  const { register: session, locked } = drawer
  // A session without a number is refused like none at all, because the expense could not name its
  // register.
  if (!session?.register_number)
    throw new Refusal(locked ?? 'No open cash register session. Please open the register first.')
  const day = formatBusinessDateYmd().replaceAll('-', '')
  // Random digits can be few: 0.5 is '0.i' in base 36, so the slice holds only 'i' and the padding
  // makes it 'I000'.
  const mark = Math.random().toString(36).slice(2, 6).padEnd(4, '0').toUpperCase()
  const fields = {
    ...categoryFields(input.category, input.payee),
    amount: checkedAmount(input.amount),
    notes: input.notes.trim(),
    ...photoFields(input.photos ?? []),
    ...registerFields(session.register_number),
    cashier_id: readNumber(session.cashier_id) ?? user_id,
    expense_number: `EXP-${branch_id}-${day}-${mark}`,
    expense_date: nowIsoUtc(),
    payment_method: 'cash',
    description: '',
    receipt_number: '',
  }
  // The payment is made before the expense, which stores its reference. For anything but a salary
  // with an employee that reference is null.
  return saveRecords(async records =>
    records.create('expenses', { ...fields, salary_payment_ref: await createPayment(records, fields) }),
  )
}

/** Stores what is given and nothing else, so that what another device has changed meanwhile stays. */
export async function updateExpense(expense: Identified, changes: Partial<ExpenseInput>): Promise<Expense> {
  const { category, payee, amount, notes, photos } = changes
  // Undefined leaves a field alone, while empty notes clear it. A payee without a category is
  // ignored.
  const fields = {
    ...(category !== undefined && categoryFields(category, payee)),
    ...(amount !== undefined && { amount: checkedAmount(amount) }),
    ...(notes !== undefined && { notes: notes.trim() }),
    ...(photos && photoFields(photos)),
  }
  const { register: session } = await getOfficeDrawer()
  return saveRecords(async records => {
    // Read again inside the transaction, because the caller's copy may be out of date.
    const stored = await records.get('expenses', expense)
    if (!stored) throw new Refusal('Expense not found')
    // An edit without changes writes nothing, not even a missing register.
    if (Object.keys(fields).length === 0) return stored
    const movesMoney = category !== undefined || amount !== undefined
    // The stored fields fill in what the edit leaves out, so a new amount alone still knows its
    // employee. When only notes or photos change, `payment` is false, and spreading that adds
    // nothing.
    const payment = movesMoney && (await followWithPayment(records, stored, { ...stored, ...fields }))
    // One of an earlier day must not lower today's drawer because its note was corrected.
    const register =
      !stored.register_number &&
      !stored.cash_register_id &&
      getApiDateTimeMs(stored.expense_date) >= getApiDateTimeMs(session?.opened_at) &&
      session?.register_number
    return records.update('expenses', stored, {
      ...fields,
      ...payment,
      ...(register ? registerFields(register) : {}),
    })
  })
}

/** Together, so that no crash leaves a deleted salary still deducted from somebody's pay. */
export function deleteExpense(expense: Identified): Promise<void> {
  return saveRecords(async records => {
    const stored = await records.get('expenses', expense)
    // An expense that is already gone needs no deleting, so a second call does no harm.
    if (!stored) return
    await removePayment(records, stored)
    await records.remove('expenses', stored)
  })
}
