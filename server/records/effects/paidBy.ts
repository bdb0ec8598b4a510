import { isDeepStrictEqual } from 'node:util'
import { creditCentsOf, isCreditMethod } from '../../../common/customers/credit'
import type { ShopRecord } from '../../../common/records/kinds'
import { RARE_METHODS, USUAL_METHODS } from '../../../common/register/methodAccounts'
import { normalizePaymentMethod, splitPaymentAmount } from '../../../common/sale/classification'
import { cutText } from '../../../common/text/cleanText'
import { pauses } from '../../http/pauses'
import type { RecordWriter } from '../write'
import { hasDebtor } from './debtors'
import type { Fields } from './effects'

/** Who pays for a bill, and how. */
const PAYERS = ['customer_id', 'customer_local_id', 'customer_phone', 'employee_id', 'payment_method']

export const isPaidOtherwise = (before: Fields, after: Fields) =>
  PAYERS.some(name => !isDeepStrictEqual(before[name] ?? null, after[name] ?? null))

/** An index takes no name of any length. */
const LONGEST_NAME = 100
export const methodKeyOf = (method: unknown) => cutText(normalizePaymentMethod(method), LONGEST_NAME)

/** All names under which bills have a payment method. */
const namesOf = ({ method_code, method_name, former_codes }: Fields) =>
  [method_code, method_name, former_codes].flat().filter(Boolean).map(methodKeyOf)

const USUAL = [...USUAL_METHODS, ...RARE_METHODS].map(({ method_code }) => methodKeyOf(method_code))

export const isVoucherMethod = (method: string) => /gift.?voucher/i.test(method)

/** Staff may add and delete them all day, and every bill that is paid otherwise than usual asks for them. */
const MOST_KNOWN = 500

/** Those of these methods that the shop neither has nor had. */
export async function unknownMethods(
  records: RecordWriter,
  businessId: number,
  methods: string[],
): Promise<string[]> {
  const named = methods
    .filter(method => !isCreditMethod(method) && !isVoucherMethod(method))
    .map(methodKeyOf)
    .filter(method => !USUAL.includes(method))
  if (named.length === 0) return []
  const rows = await records.query<Fields>(
    `select left(data->>'method_code', $2) as method_code, left(data->>'method_name', $2) as method_name,
            data->'former_codes' as former_codes
       from pos_v3_payment_methods where business_id = $1 order by deleted_at desc nulls first limit ${MOST_KNOWN}`,
    [businessId, 3 * LONGEST_NAME],
  )
  const missing = new Set(named)
  const pause = pauses()
  for (const row of rows) {
    for (const name of namesOf(row)) missing.delete(name)
    await pause()
  }
  return [...missing]
}

/** What pays for a bill, and may still be on its way: methods by their names, gift vouchers by their codes. */
type Payment = 'pos_v3_payment_methods' | 'gift_vouchers'

const BYTES_OF_A_WAITING = 250

export async function awaitPayment(
  records: RecordWriter,
  { business_id, id }: Pick<ShopRecord, 'business_id' | 'id'>,
  payment: Payment,
  names: string[],
): Promise<void> {
  if (names.length === 0) return
  // A bill may name many that nobody has.
  records.rewritten += names.length * BYTES_OF_A_WAITING
  await records.query(
    `insert into waiting_references
     select $1, $2, left(name, ${LONGEST_NAME}), 'sales', $3, 'payment_method' from unnest($4::text[]) name
     on conflict do nothing`,
    [business_id, payment, id, names],
  )
}

/**
 * Whether the shop has, or had, each method that paid for a bill. Another till may have added one that is still on its way:
 * `findPaidBy` gives the bill once it is here.
 */
export async function hasItsMethods(
  records: RecordWriter,
  bill: Pick<ShopRecord, 'business_id' | 'id'> & Fields,
): Promise<boolean> {
  const methods = Object.keys(splitPaymentAmount(bill.payment_method, bill.total_amount))
  const missing = await unknownMethods(records, bill.business_id, methods)
  await awaitPayment(records, bill, 'pos_v3_payment_methods', missing)
  return missing.length === 0
}

/** Whether somebody has paid or owes it, as far as the bill says so. */
export const hasPayer = async (records: RecordWriter, bill: Parameters<typeof hasItsMethods>[1]) =>
  (creditCentsOf(bill) <= 0 || (await hasDebtor(records, bill)) === true) && hasItsMethods(records, bill)

/** The bills that have waited for one of these methods. */
export async function findPaidBy(records: RecordWriter, methods: readonly ShopRecord[]): Promise<number[]> {
  const rows = await records.query<{ id: number }>(
    `delete from waiting_references
      where business_id = $1 and refers_to = 'pos_v3_payment_methods' and local_id = any($2) returning id`,
    [methods[0]?.business_id, methods.flatMap(namesOf)],
  )
  return rows.map(({ id }) => id)
}
