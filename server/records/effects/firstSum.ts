/*
 * Works out what a record remembers of its first sum, and the name of whoever changed it.
 * `keepFirstSum` compares the entry before and after the changes and returns the extra field for
 * its caller to store. The name is looked up only when amount, method or register differ.
 */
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
  // Fields that were not sent count as unchanged.
  const after: Fields = { ...entry, ...changes }
  const cents = readCents(amount)
  const isSame =
    readCents(after.amount) === cents &&
    methodOf(after) === methodOf(entry) &&
    extractRegisterNumber(after) === extractRegisterNumber(entry)
  if (isSame) return {}
  const changed_by_name = await findPersonName(records, personId)
  const changed_at = records.time.toISOString()
  // An earlier `first_sum` is spread last and wins: from 2000 to 5000 to 9000, it still says 2000.
  const first = { amount: toRupees(cents), payment_method, ...Object(first_sum) }
  return { first_sum: { ...first, changed_at, changed_by_name } }
}

/** Without one, a customer's payment is in no drawer. */
const methodOf = ({ payment_method }: Fields) =>
  payment_method ? normalizePaymentMethod(payment_method) : ''

const nameOf = (person: string) => `coalesce(nullif(${person}.full_name, ''), ${person}.username)`
/**
 * Case, spaces and signs do not tell names apart: "Asha K." and "asha k" are both "ashak".
 */
const lettersOf = (person: string) => `regexp_replace(lower(${nameOf(person)}), '[^[:alnum:]]', '', 'g')`

/** Somebody may call himself as a colleague does. */
export async function findPersonName(queries: Queries, personId: number): Promise<string | undefined> {
  // The username is added in brackets only if a colleague in a shared business has the same
  // letters.
  const [person] = await queries.query<{ name: string }>(
    `select ${nameOf('person')} || case when full_name <> '' and exists (
              select from business_users own
                join business_users other using (business_id)
                join people colleague on colleague.id = (other.data->>'user_id')::bigint
               where (own.data->>'user_id')::bigint = $1 and colleague.id <> $1
                 and ${lettersOf('colleague')} = ${lettersOf('person')}) then ' (' || username || ')' else '' end as name
       from people person where id = $1`,
    [personId],
  )
  return person?.name
}
