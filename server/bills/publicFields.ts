import type { ShopRecord } from '../../common/records/kinds'
import type { Bill } from './findBill'

const OF_ANY = [
  'id',
  'business_id',
  'branch_id',
  'created_at',
  'updated_at',
  'sale_number',
  'discount_amount',
]
const OF_SALE = [
  ...OF_ANY,
  'customer_name',
  'subtotal',
  'tax_amount',
  'total_amount',
  'paid_amount',
  'change_amount',
  'payment_method',
  'status',
  'is_refund',
  'is_exchange',
]
const OF_LINE = [
  ...OF_ANY,
  'sale_id',
  'product_id',
  'item_code',
  'product_name',
  'variant_name',
  'warranty',
  'quantity',
  'unit_price',
  'line_total',
  'is_charge',
  'is_quick_item',
  'is_refund',
  'is_exchange',
  'is_exchange_return',
]

const pick = (record: ShopRecord, names: string[]) =>
  Object.fromEntries(names.flatMap(name => (name in record ? [[name, record[name]]] : [])))

/**
 * What anybody may know of a bill who knows its number: what stands on the paper. Costs, staff, notes, the customer's
 * phone and account, vouchers and the numbers of other bills stay in the shop, and so does every field that is new.
 */
export const publicBill = ({ sale, items }: Bill) => ({
  sale: pick(sale, OF_SALE),
  items: items.map(line => pick(line, OF_LINE)),
})
