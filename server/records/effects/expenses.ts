/*
 * Keeps what hangs on an expense in step with it. New rows get their employee and register names
 * before they are stored; an edit is completed in `change`, and `afterChange` then puts the salary
 * payment and the bookings of a register close right. The expense holds its payment by
 * `salary_payment_ref` and has the last word on amount and employee. Payments it no longer holds
 * are deleted before the held one is matched.
 */
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { applyRegisterNumberToRow } from '../../../common/register/registers'
import { plainText } from '../../../common/text/cleanText'
import { resolveReferences } from '../localIds'
import { findRecord } from '../read'
import type { NewRow, RecordWriter } from '../write'
import type { Effects } from './effects'
import { keepFirstSum } from './firstSum'
import { expectLateCash } from './lateCash'
import { refuseNegative } from './money'
import { correctPaidAtClose } from './paidAtClose'

/**
 * Gives undefined for a reference that is no server id, and for a payment that is deleted or of
 * another branch, so callers leave those alone.
 */
async function findPayment(
  records: RecordWriter,
  { business_id, branch_id }: Pick<NewRow, 'business_id' | 'branch_id'>,
  id: unknown,
) {
  const payment = isServerId(id) && (await findRecord(records, 'salary_payments', business_id, Number(id)))
  return payment && payment.branch_id === branch_id && !payment.deleted_at ? payment : undefined
}

/** A salary payment goes once its expense is deleted or names it no more: else it would still be taken off the pay. */
async function deleteUnheld(records: RecordWriter, expense: ShopRecord, ids: unknown[]): Promise<void> {
  // A deleted expense holds nothing, so each payment found among the ids goes.
  const held = expense.deleted_at ? null : expense.salary_payment_ref
  for (const id of ids) {
    const payment = String(id) !== String(held) && (await findPayment(records, expense, id))
    if (payment) await records.delete('salary_payments', payment)
  }
}

/** Two devices may each have corrected a part of it: who was paid, and how much. */
async function matchPayment(records: RecordWriter, expense: ShopRecord): Promise<void> {
  const payment = !expense.deleted_at && (await findPayment(records, expense, expense.salary_payment_ref))
  if (!payment) return
  const { amount, employee_id, employee_name } = expense
  // An expense without an employee leaves the one of the payment as it is.
  const isOther = isServerId(employee_id) && Number(employee_id) !== Number(payment.employee_id)
  // With an amount of 400 and an advance of 500, only `advance_payment: 400` is written.
  const changes = {
    ...(Number(amount) !== Number(payment.advance_payment) && { advance_payment: amount }),
    ...(isOther && { employee_id, employee_name }),
  }
  if (Object.keys(changes).length > 0) await records.update('salary_payments', payment, changes)
}

export const expenses: Effects = {
  async create(records, rows) {
    const whole = []
    for (const row of rows) {
      refuseNegative(row.amount)
      // An employee named by the expense itself stands, and the payment is not looked up.
      const payment = row.employee_id ? undefined : await findPayment(records, row, row.salary_payment_ref)
      const employee = isServerId(payment?.employee_id) && { employee_id: payment?.employee_id }
      // Registers find their expenses by any of these names.
      const register = { register_id: row.cash_register_id, register_number: row.cash_register_id }
      whole.push({ ...row, ...employee, ...register })
    }
    const created = await records.createAll(whole)
    await expectLateCash(records, created)
    for (const expense of created) await correctPaidAtClose(records, null, expense)
    return created
  },
  async change(records, record, sent, personId) {
    refuseNegative(sent.amount)
    const changes = {
      ...applyRegisterNumberToRow(null, sent),
      ...(await keepFirstSum(records, record, sent, personId)),
    }
    // Another device has given it another category meanwhile, which stands.
    if (!changes.salary_payment_ref || plainText(changes.category ?? record.category) === 'salary')
      return changes
    // The copy without a reference makes sure that the payment just sent counts as not held, and
    // it goes.
    await deleteUnheld(records, { ...record, salary_payment_ref: null }, [changes.salary_payment_ref])
    return { ...changes, salary_payment_ref: null }
  },
  async afterChange(records, before, after) {
    // The present reference is listed as well: it is spared while the expense holds it, and goes
    // when the expense is deleted.
    await deleteUnheld(records, after, [
      before.salary_payment_ref,
      after.salary_payment_ref,
      after.salary_payment_server_id,
    ])
    await matchPayment(records, after)
    await correctPaidAtClose(records, before, after)
  },
  /** Two devices have made a salary of one expense, each with a payment of its own. */
  async afterRefusal(records, record, fields) {
    // The refused fields may still name the payment by its local id, and the next step needs the
    // server id.
    await resolveReferences(records, record.business_id, [{ kind: 'expenses', fields }])
    await deleteUnheld(records, record, [fields.salary_payment_ref])
  },
}
