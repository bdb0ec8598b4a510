import { readCents, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { extractRegisterNumber } from '../../../common/register/registers'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import type { Queries } from '../../database/database'
import type { RecordWriter } from '../write'
import type { Fields } from './effects'

/** Every member may correct what a colleague has entered: it keeps what stood there first, and says who changed it. */
export async function keepFirstSum(
  records: RecordWriter,
  entry: ShopRecord,
  changes: Fields,
  personId: number,
): Promise<Fields> {
  const { amount, payment_method, first_sum }: Fields = entry
  const after: Fields = { ...entry, ...changes }
  const cents = readCents(amount)
  const isSame =
    readCents(after.amount) === cents &&
    methodOf(after) === methodOf(entry) &&
    extractRegisterNumber(after) === extractRegisterNumber(entry)
  if (isSame) return {}
  const changed_by_name = await findPersonName(records, personId)
  const changed_at = records.time.toISOString()
  const first = { amount: toRupees(cents), payment_method, ...Object(first_sum) }
  return { first_sum: { ...first, changed_at, changed_by_name } }
}

/** Without one, a customer's payment is in no drawer. */
const methodOf = ({ payment_method }: Fields) =>
  payment_method ? normalizePaymentMethod(payment_method) : ''

export async function findPersonName(queries: Queries, personId: number): Promise<string | undefined> {
  const [person] = await queries.query<{ name: string }>(
    `select coalesce(nullif(full_name, ''), username) as name from people where id = $1`,
    [personId],
  )
  return person?.name
}
