/*
 * Builds new cart lines for catalogue products, for items sold by name and price, and for charges.
 * The builders pass their own fields to one shared function, which fills in the defaults and works
 * out the total. They leave the bill alone: the caller puts the finished line on it. A charge
 * keeps its name inside the product name, from where it can be read back.
 */
import { newLocalId } from '../../../common/records/ids'
import { readNumber } from '../../../common/text/numbers'
import { type Product, productIds } from '../../data/products/product'
import { getShortPictureUrl } from '../../data/products/productImageUrls'
import { type CartLine, lineAtDiscount } from './line'

const MOST_WARRANTY_CHARACTERS = 60

/**
 * The given fields are spread last, so they win over the defaults: a charge replaces the generated
 * key this way.
 */
function newLine(fields: Partial<CartLine> & Pick<CartLine, 'product_name' | 'unit_price'>): CartLine {
  const line: CartLine = {
    cart_item_id: newLocalId(),
    product_id: null,
    item_code: '',
    variant_name: '',
    barcode: '',
    quantity: 1,
    quantity_parts: [1],
    display_price: fields.unit_price,
    line_total: 0,
    discount_amount: 0,
    discount_per_unit: 0,
    discount_approved_pct: 0,
    cost_price: 0,
    ...fields,
  }
  // The total is still 0 here. This sets it for one unit without a discount, so a price of 33.335
  // gives 33.34.
  return lineAtDiscount(line, 0)
}

/**
 * Zero counts as missing: a selling price of 0 with a unit price of 120 gives 120. With no usable
 * number the result is 0.
 */
const firstNumber = (...values: unknown[]) =>
  values.map(readNumber).find(value => value !== null && value !== 0) ?? 0

/** The price of the product now. A later change of the product leaves the line as it is. */
export function productLine(product: Product, rememberedWarranty: string | null): CartLine {
  const text = (field: keyof Product) => String(product[field] ?? '')
  const unit_price = firstNumber(product.selling_price, product.unit_price)
  // A remembered warranty wins and is not cut. When both are empty, the line gets no warranty
  // field.
  const warranty = rememberedWarranty || text('warranty').trim().slice(0, MOST_WARRANTY_CHARACTERS)
  const supplier = readNumber(product.supplier_id) ?? 0
  return newLine({
    product_id: productIds(product)[0] ?? null,
    item_code: text('item_code'),
    product_name: text('product_name'),
    variant_name: text('variant_name'),
    barcode: text('barcode'),
    image: getShortPictureUrl(product),
    unit_price,
    display_price: firstNumber(product.display_price, unit_price),
    cost_price: firstNumber(product.average_cost, product.cost_price),
    supplier_id: supplier > 0 ? supplier : null,
    ...(warranty && { warranty }),
  })
}

const randomText = () => newLocalId().slice(0, 6)

/** Sells something by name and price alone. */
export function buildQuickItemLine(name: string, price: number): CartLine {
  return newLine({
    product_id: `quick-item-${Date.now()}-${randomText()}`,
    item_code: 'QUICK-ITEM',
    product_name: name,
    unit_price: price,
    is_quick_item: true,
  })
}

const CHARGE_PREFIX = 'Charge: '

export function buildChargeLine(name: string, amount: number): CartLine {
  return newLine({
    cart_item_id: `charge:${Date.now()}:${randomText()}`,
    item_code: 'CHARGE',
    product_name: CHARGE_PREFIX + name,
    variant_name: null,
    barcode: null,
    unit_price: amount,
    is_charge: true,
    is_exchange_return: false,
  })
}

/** The name under which a charge was added; empty for any other line. */
export function chargeNameOf(productName: unknown): string {
  const text = String(productName ?? '').trim()
  // The prefix is compared without its last space, which the trim above removes when no name
  // follows. "Charge: Delivery" gives "Delivery".
  return text.startsWith(CHARGE_PREFIX.trim()) ? text.slice(CHARGE_PREFIX.length - 1).trim() : ''
}
