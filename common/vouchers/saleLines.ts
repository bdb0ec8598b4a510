import { readCents, toRupees } from '../money'
import type { VoucherSale } from '../sale/records'
import { normalizeVoucherDiscountPercent } from '../sale/vouchers'
import { VOUCHER_CODE_PATTERN } from './codePattern'
import { normalizeVoucherCode } from './codes'
import {
  computeVoucherExpiryDate,
  formatVoucherExpiryDate,
  makeVoucherExpiry,
  parseVoucherExpiryLabel,
  type VoucherExpiry,
} from './expiry'
import type { GiftVoucher } from './voucher'

/** A line of a cart or of a stored bill. A stored one tells validity and discount by its name alone. */
interface Line {
  item_code?: unknown
  product_name?: unknown
  line_total?: unknown
  unit_price?: unknown
  gift_voucher_code?: unknown
  gift_voucher_expiry?: unknown
  gift_voucher_discount_percent?: unknown
}

const VALIDITY_SUFFIX = /(?:(?<!\s)\s+)?\(Valid: ([^,()]+)(?:, ([\d.]+)% off)?\)\s*$/i

export const voucherProductId = (code: string) => `quick-item-gv-${code}`

export function buildGiftVoucherSaleLine(
  voucher: Pick<GiftVoucher, 'code' | 'initial_value' | 'discount_percent'>,
  { unit, count, label }: VoucherExpiry,
) {
  const { code, initial_value, discount_percent: discountPercent } = voucher
  return {
    product_id: voucherProductId(code),
    item_code: 'QUICK-ITEM',
    product_name: `Gift Voucher ${code} (Valid: ${label}${discountPercent > 0 ? `, ${discountPercent}% off` : ''})`,
    barcode: code,
    quantity: 1,
    unit_price: initial_value,
    line_total: initial_value,
    // The shop still owes the goods: the profit is made when the voucher is spent.
    cost_price: initial_value,
    is_quick_item: true,
    is_gift_voucher_sale: true,
    gift_voucher_code: code,
    gift_voucher_expiry: { unit, count, label },
    gift_voucher_discount_percent: discountPercent,
  }
}

/** Empty for a line that sells no voucher. */
export function getGiftVoucherCodeFromLine({ gift_voucher_code, item_code, product_name }: Line): string {
  if (gift_voucher_code) return normalizeVoucherCode(gift_voucher_code)
  const name = String(product_name)
  const isVoucher = name.startsWith('Gift Voucher ') && String(item_code).toUpperCase() === 'QUICK-ITEM'
  return isVoucher ? normalizeVoucherCode(VOUCHER_CODE_PATTERN.exec(name)?.[0]) : ''
}

/** Without an `expiry` the voucher keeps its own day, which then stands in the label. */
function termsOf(line: Line): { expiry: VoucherExpiry | null; label: string; discount: number | null } {
  const [, label = '', percent] = VALIDITY_SUFFIX.exec(String(line.product_name)) ?? []
  const { unit, count } = Object(line.gift_voucher_expiry)
  const expiry = unit ? makeVoucherExpiry(unit, count) : parseVoucherExpiryLabel(label)
  return {
    expiry,
    label: expiry?.label ?? label,
    discount: normalizeVoucherDiscountPercent(line.gift_voucher_discount_percent ?? percent),
  }
}

/** For the receipt: "Valid 3 Months - Expires 19.03.2027 - 10% off on use". Empty for other lines. */
export function describeVoucherLineValidity(line: Line, soldOn: string): string {
  if (!getGiftVoucherCodeFromLine(line)) return ''
  const { expiry, label, discount } = termsOf(line)
  if (!label) return ''
  const lastDay = computeVoucherExpiryDate(expiry, soldOn)
  const end = lastDay ? ` - Expires ${formatVoucherExpiryDate(lastDay)}` : ''
  const validity = expiry?.unit === 'none' ? label : `Valid ${label}${end}`
  return discount ? `${validity} - ${discount}% off on use` : validity
}

export const stripVoucherValiditySuffix = (name: string) => name.replace(VALIDITY_SUFFIX, '')

/** The vouchers that these lines sell, each once. */
export function collectGiftVoucherSales(lines: readonly Line[]): VoucherSale[] {
  const sales = new Map<string, VoucherSale>()
  for (const line of lines) {
    const code = getGiftVoucherCodeFromLine(line)
    if (!code) continue
    const { expiry, discount } = termsOf(line)
    const earlier = sales.get(code)
    sales.set(code, {
      ...earlier,
      code,
      amount: toRupees(readCents(earlier?.amount) + readCents(line.line_total ?? line.unit_price)),
      ...(expiry && { expiry_unit: expiry.unit, expiry_count: expiry.count }),
      ...(discount !== null && { discount_percent: discount }),
    })
  }
  return [...sales.values()]
}
