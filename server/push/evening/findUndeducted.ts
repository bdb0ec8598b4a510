import { readCents } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { firstText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { DAY_MS } from '../../records/effects/closeFigures'
import { isOfOtherBranch } from '../../records/effects/find'
import { findRecords, type RecordRow, toRecord } from '../../records/read'
import { isWithin, type Span, type Stray, type Strays } from './strays'

/** Salaries out of a drawer that no pay will be less by: whoever got one gets it once more at the end of the month. */
export async function findUndeducted(queries: Queries, span: Span): Promise<Strays> {
  const isSalary = `deleted_at is null and lower(data->>'category') = 'salary'`
  const rows = await queries.query<RecordRow & { created_no: number }>(
    `select * from expenses where business_id = $1 and change_no > $2 and created_no > $2 and created_no <= $3
        and ${isSalary}`,
    span,
  )
  const ids = [...new Set(rows.map(({ data }) => Number(data.salary_payment_ref)).filter(isServerId))]
  const payments = new Map(
    (await findRecords(queries, 'salary_payments', span[0], ids)).map(one => [one.id, one]),
  )
  // One payment stands for one expense.
  const claims = await queries.query<RecordRow & { created_no: number }>(
    `select * from expenses where business_id = $1 and ${isSalary}
        and (data->>'salary_payment_ref' = any($2) or id = any($3)) order by id`,
    [span[0], ids.map(String), rows.map(({ id }) => id)],
  )
  const leftCents = new Map([...payments].map(([id, one]) => [id, readCents(one.advance_payment)]))
  const taken = claims.flatMap((row): Stray[] => {
    const expense = toRecord<'expenses'>(row)
    const paymentId = Number(expense.salary_payment_ref)
    const payment = payments.get(paymentId)
    // Whoever has deleted it since was told by himself.
    const isThere = payment && !(payment.deleted_at && Number(payment.deleted_no ?? 0) < row.created_no)
    // What pays back his loan is no advance on top of it.
    const isOfHim = isThere && String(payment.employee_id) === String(expense.employee_id)
    // That of a month which was paid long ago comes off no other. Tills date both alike.
    const isOfNow =
      isOfHim && getApiDateTimeMs(payment.created_at) > getApiDateTimeMs(expense.created_at) - DAY_MS
    // Each branch has its own payments.
    const isHis = isOfNow && !payment.loan_id && !isOfOtherBranch(payment, expense)
    const sum = readCents(expense.amount)
    const deducted = isHis ? Math.min(sum, leftCents.get(paymentId) ?? 0) : 0
    leftCents.set(paymentId, (leftCents.get(paymentId) ?? 0) - deducted)
    if (sum <= deducted || !isWithin(span, row.created_no)) return []
    const trouble = `of ${firstText(expense.employee_name, 'somebody')}`
    return [{ ...expense, kind: 'expenses', cents: sum - deducted, trouble }]
  })
  return { title: 'Salary that comes off no pay', taken }
}
