import { isServerId } from '../../../common/records/ids'
import { findRecord } from '../read'
import type { NewRow, RecordWriter } from '../write'
import type { Effects } from './effects'

async function findPayment(
  records: RecordWriter,
  { business_id, branch_id }: Pick<NewRow, 'business_id' | 'branch_id'>,
  id: unknown,
) {
  const payment = isServerId(id) && (await findRecord(records, 'salary_payments', business_id, Number(id)))
  return payment && payment.branch_id === branch_id && !payment.deleted_at ? payment : undefined
}

export const expenses: Effects = {
  async create(records, rows) {
    const whole = []
    for (const row of rows) {
      const payment = row.employee_id ? undefined : await findPayment(records, row, row.salary_payment_ref)
      const employee = isServerId(payment?.employee_id) && { employee_id: payment?.employee_id }
      // Registers find their expenses by any of these names.
      const register = { register_id: row.cash_register_id, register_number: row.cash_register_id }
      whole.push({ ...row, ...employee, ...register })
    }
    return records.createAll(whole)
  },
  /** A salary payment goes once its expense is deleted or names it no more: else it would still be taken off the pay. */
  async afterChange(records, before, after) {
    const held = after.deleted_at ? null : after.salary_payment_ref
    for (const id of [before.salary_payment_ref, after.salary_payment_ref, after.salary_payment_server_id]) {
      const payment = String(id) !== String(held) && (await findPayment(records, after, id))
      if (payment) await records.delete('salary_payments', payment)
    }
  },
}
