import { unlinkedPhoneKey } from '../../../common/customers/balance'
import { creditCentsOf, isCreditMethod } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { firstText } from '../../../common/text/cleanText'
import type { Queries } from '../../database/database'
import { findRecord, type RecordRow, toRecords } from '../read'
import type { RecordWriter } from '../write'
import type { Conflict, Fields } from './effects'
import { isOfOtherBranch } from './find'

const keyIn = (field: string) => `right(regexp_replace(data->>'${field}', '\\D', '', 'g'), 9)`
/** As `customerPhoneKey`. */
const CUSTOMER_KEY = `case when length(${keyIn('phone')}) = 9 then ${keyIn('phone')} else ${keyIn('customer_name')} end`
const UNLINKED = `data->>'customer_id' is null and data->>'customer_phone' is not null`

/** The bills that name no customer, only one of these numbers. */
export async function unlinkedSales(records: RecordWriter, keys: string[]): Promise<ShopRecord[]> {
  if (!keys.some(Boolean)) return []
  const rows = await records.query<RecordRow>(
    `select business_id, id, branch_id, local_id, created_at, updated_at, deleted_at,
            data - '{original_bill_data,gift_voucher_sales}'::text[] as data
       from sales where business_id = $1 and ${UNLINKED} and ${keyIn('customer_phone')} = any($2)`,
    [records.businessIds[0], keys.filter(Boolean)],
  )
  return (await toRecords<'sales'>(rows)).filter(unlinkedPhoneKey)
}

type Bill = Pick<ShopRecord, 'business_id'> & Fields

/** For each number that these bills of one business name in place of a customer: the id of the oldest who has it. */
export async function phoneHolders(queries: Queries, bills: readonly Bill[]): Promise<Map<string, number>> {
  const keys = [...new Set(bills.map(unlinkedPhoneKey).filter(Boolean))]
  if (keys.length === 0) return new Map()
  const rows = await queries.query<{ key: string; id: number }>(
    `select ${CUSTOMER_KEY} as key, min(id) as id from customers
      where business_id = $1 and deleted_at is null and ${CUSTOMER_KEY} = any($2) group by 1`,
    [bills[0]?.business_id, keys],
  )
  return new Map(rows.map(({ key, id }) => [key, id]))
}

/** Whose debt a bill or refund changes, also when he was deleted. Undefined while whom it names may still be on his way. */
export async function findDebtor(
  queries: Queries,
  bill: Bill,
): Promise<(ShopRecord & { kind: 'customers' | 'employees' }) | undefined> {
  const kind = bill.employee_id ? 'employees' : 'customers'
  const named = bill.employee_id || bill.customer_id
  const id = named || (await phoneHolders(queries, [bill])).get(unlinkedPhoneKey(bill))
  const found = isServerId(id) && (await findRecord(queries, kind, bill.business_id, Number(id)))
  return found ? { ...found, kind } : undefined
}

/** Whether somebody owes what is on credit; undefined while whom the bill names may still be on his way. */
export async function hasDebtor(queries: Queries, bill: Bill): Promise<boolean | undefined> {
  if (await findDebtor(queries, bill)) return true
  const id = bill.employee_id || bill.customer_id
  return isServerId(id) || !(id || bill.customer_local_id || unlinkedPhoneKey(bill)) ? false : undefined
}

/** What a bill puts on credit and adds to no debt, or to that of nobody who is here. */
export async function unowedCents(queries: Queries, bill: Bill): Promise<number> {
  const onCredit = onCreditCents(bill)
  const owed = onCredit > 0 && (await hasDebtor(queries, bill)) ? creditCentsOf(bill) : 0
  return Math.max(0, onCredit - owed)
}

/** As its way of payment says. A refund puts nothing on credit. */
export const onCreditCents = ({ payment_method, total_amount }: Fields) =>
  sumOf(
    readCents(total_amount) <= 0 ? [] : Object.entries(splitPaymentAmount(payment_method, total_amount)),
    ([method, amount]) => (isCreditMethod(method) ? readCents(amount) : 0),
  )

/** A till may not have heard that he was deleted, and no list shows what he owes. */
export async function findDebtorConflict(queries: Queries, sale: ShopRecord): Promise<Conflict | undefined> {
  const debtor = creditCentsOf(sale) > 0 ? await findDebtor(queries, sale) : undefined
  if (!debtor?.deleted_at) return undefined
  const isStranger = debtor.kind === 'employees' && isOfOtherBranch(debtor, sale)
  const name = firstText(debtor.customer_name, isStranger ? '' : debtor.full_name, 'Somebody')
  return {
    stored: { deleted_at: debtor.deleted_at },
    wanted: { deleted_at: null },
    storedAt: debtor.updated_at,
    message: `${name} was deleted, so no list shows what is owed for bill ${sale.sale_number}. The bill was kept: please check it.`,
  }
}
