import { customerPhoneKey, unlinkedPhoneKey } from '../../../common/customers/balance'
import { creditCentsOf } from '../../../common/customers/credit'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { firstText } from '../../../common/text/cleanText'
import type { Queries } from '../../database/database'
import { findRecord, type RecordRow, toRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Conflict, Fields } from './effects'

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

/** Whom a bill on credit names. */
const debtorOf = (bill: Fields) =>
  bill.employee_id ? (['employees', bill.employee_id] as const) : (['customers', bill.customer_id] as const)

/** Whether somebody owes what is on credit; undefined while whom the bill names may still be on his way. */
export async function hasDebtor(
  records: RecordWriter,
  { business_id, ...bill }: Pick<ShopRecord, 'business_id'> & Fields,
): Promise<boolean | undefined> {
  const [kind, id] = debtorOf(bill)
  if (isServerId(id)) return (await findRecord(records, kind, business_id, Number(id))) !== undefined
  const phone = unlinkedPhoneKey(bill)
  if (!id && phone) return (await phoneHolders(records, [phone])).size > 0 || undefined
  return id || bill.customer_local_id ? undefined : false
}

/** A till may not have heard that he was deleted, and no list shows what he owes. */
export async function findDebtorConflict(queries: Queries, sale: ShopRecord): Promise<Conflict | undefined> {
  const [kind, id] = debtorOf(sale)
  if (!isServerId(id) || creditCentsOf(sale) <= 0) return undefined
  const debtor = await findRecord(queries, kind, sale.business_id, Number(id))
  if (!debtor?.deleted_at) return undefined
  const name = firstText(debtor.customer_name, debtor.full_name, 'Somebody')
  return {
    stored: { deleted_at: debtor.deleted_at },
    wanted: { deleted_at: null },
    storedAt: debtor.updated_at,
    message: `${name} was deleted, so no list shows what is owed for bill ${sale.sale_number}. The bill was kept: please check it.`,
  }
}
