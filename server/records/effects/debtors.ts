import { customerPhoneKey, unlinkedPhoneKey } from '../../../common/customers/balance'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { findRecord, type RecordRow, toRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Fields } from './effects'

const keyIn = (field: string) => `right(regexp_replace(data->>'${field}', '\\D', '', 'g'), 9)`
const UNLINKED = `data->>'customer_id' is null and data->>'customer_phone' is not null`

/** The bills that name no customer, only one of these numbers. */
export async function unlinkedSales(records: RecordWriter, keys: string[]): Promise<ShopRecord[]> {
  if (!keys.some(Boolean)) return []
  const rows = await records.query<RecordRow>(
    `select * from sales where business_id = $1 and ${UNLINKED} and ${keyIn('customer_phone')} = any($2)`,
    [records.businessIds[0], keys.filter(Boolean)],
  )
  return rows.map(row => toRecord<'sales'>(row)).filter(unlinkedPhoneKey)
}

/** For each of these numbers the id of the oldest customer who has it. */
export async function phoneHolders(records: RecordWriter, keys: string[]): Promise<Map<string, number>> {
  if (!keys.some(Boolean)) return new Map()
  const rows = await records.query<RecordRow>(
    `select * from customers where business_id = $1 and deleted_at is null
        and (${keyIn('phone')} = any($2) or ${keyIn('customer_name')} = any($2)) order by id desc`,
    [records.businessIds[0], keys.filter(Boolean)],
  )
  const holders = new Map(rows.map(({ id, data }) => [customerPhoneKey(data), id]))
  return new Map([...holders].filter(([key]) => key && keys.includes(key)))
}

/** Whether somebody owes what is on credit; undefined while whom the bill names may still be on his way. */
export async function hasDebtor(
  records: RecordWriter,
  { business_id, ...bill }: Pick<ShopRecord, 'business_id'> & Fields,
): Promise<boolean | undefined> {
  const [kind, id] = bill.employee_id
    ? (['employees', bill.employee_id] as const)
    : (['customers', bill.customer_id] as const)
  if (isServerId(id)) return (await findRecord(records, kind, business_id, Number(id))) !== undefined
  const phone = unlinkedPhoneKey(bill)
  if (!id && phone) return (await phoneHolders(records, [phone])).size > 0 || undefined
  return id || bill.customer_local_id ? undefined : false
}
