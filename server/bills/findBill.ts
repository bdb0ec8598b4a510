import type { ShopRecord } from '../../common/records/kinds'
import { normalizeSaleNumberKey } from '../../common/sale/saleNumber'
import { stripControlChars } from '../../common/text/cleanText'
import { maskVoucherCodes } from '../../common/vouchers/codePattern'
import type { Queries } from '../database/database'
import { type RecordRow, toRecord } from '../records/read'

export interface Bill {
  sale: ShopRecord
  items: ShopRecord[]
}

/** Where somebody looks. Customers know no branch, and their older links and papers name the number only. */
export interface Shop {
  business_id?: number
  branch_id?: number
}

/**
 * Numbers are drawn by tills that may be offline, so two bills can share one. A till means the newest one, first of all
 * that of its branch; nobody can say which one a customer means, and he sees neither. A number alone means the business
 * that sent it first, by the ids that this server gave: copying a number takes no bill's page away.
 */
export async function findBill(
  queries: Queries,
  number: string,
  { business_id, branch_id }: Shop,
): Promise<Bill | null> {
  const key = normalizeSaleNumberKey(stripControlChars(number))
  const business = business_id ?? (await firstSender(queries, key))
  const [row, another] = await queries.query<RecordRow>(
    `select * from sales where lower(data->>'sale_number') = $1 and deleted_at is null and business_id = $2
      order by branch_id is not distinct from $3 desc, created_at desc, id desc limit 2`,
    [key, business, branch_id ?? null],
  )
  if (!row || (another && branch_id === undefined)) return null
  return withItems(queries, toRecord<'sales'>(row))
}

async function firstSender(queries: Queries, numberKey: string): Promise<number | undefined> {
  const [first] = await queries.query<{ business_id: number }>(
    `select business_id from sales where lower(data->>'sale_number') = $1 order by id limit 1`,
    [numberKey],
  )
  return first?.business_id
}

export async function withItems(queries: Queries, sale: ShopRecord): Promise<Bill> {
  const lines = await queries.query<RecordRow>(
    `select * from sale_items where business_id = $1 and data->>'sale_id' = $2 and deleted_at is null order by id`,
    [sale.business_id, String(sale.id)],
  )
  return {
    sale,
    items: lines.map(line => hideVoucherCode(toRecord<'sale_items'>(line))),
  }
}

/** The number of a bill is no secret. */
const hideVoucherCode = (line: ShopRecord): ShopRecord => ({
  ...line,
  product_name: maskVoucherCodes(String(line.product_name)),
})
