import { LONGEST_TEXT } from '../../../common/products/longestText'
import { readCount, stickerBatchOf, stickersAfter, takesStickers } from '../../../common/products/stickers'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { cutText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { Refusal } from '../../http/refusal'
import { keptProductPictures } from '../../pictures/productPictures'
import { awaitReferences, resolveReferences } from '../localIds'
import type { NewRow, RecordWriter } from '../write'
import type { Fields, Place } from './effects'
import { keptName, keptPrice } from './formerPrice'
import { openingMovement } from './stock'

/** New products get their item codes here, and what is in stock from the start as their first movement. */
export async function createProducts(records: RecordWriter, rows: NewRow[]): Promise<ShopRecord[]> {
  const ids = await records.newIds(rows.length)
  const codes = await nextItemCodes(records, rows)
  const pictures: Fields[] = []
  for (const row of rows) pictures.push(await keptPictures(records, row.business_id, row))
  const products = rows.map((row, index) => {
    const { initial_stock, supplier_bill_numeric_id, supplier_bill_local_id, supplier_bill_id, ...fields } =
      row
    const stock = Math.max(0, readNumber(initial_stock) ?? 0)
    const product = {
      ...keptSmall({ ...fields, ...pictures[index] }),
      kind: 'products' as const,
      business_id: row.business_id,
      id: ids[index] as number, // as many as there are rows
      product_name: row.product_name ?? '',
      item_code: String(codes[index]),
      selling_price: readNumber(row.selling_price) ?? 0,
      average_cost: readNumber(row.average_cost) ?? readNumber(row.cost_price) ?? 0,
      stock,
      _stock_updated_at: records.time.toISOString(),
    }
    const bill = {
      id: isServerId(supplier_bill_numeric_id) ? Number(supplier_bill_numeric_id) : null,
      localId: supplier_bill_local_id,
      name: supplier_bill_id,
    }
    return { product, opening: stock > 0 ? [openingMovement(product, bill)] : [] }
  })
  // Their bill and supplier may have been made offline too, and come before or after them.
  const kind = 'stock_movements'
  const openings = products.flatMap(({ opening }) => opening)
  const businessId = records.businessIds[0] as number // products are written for one business
  await resolveReferences(
    records,
    businessId,
    openings.map(fields => ({ kind, fields })),
  )
  const stored = await records.createAll([...products.map(({ product }) => product), ...openings])
  await awaitReferences(
    records,
    stored.slice(rows.length).map(record => ({ kind, record })),
  )
  return stored.slice(0, rows.length)
}

/** With more, only somebody who means harm fills all its texts. Older products may be larger, and a price longer. */
const MOST_BYTES = 15_000
const LITTLE = 200

/** The product with these changes, as far as it stays small. */
function keptSmall<Sent extends Fields>(changes: Sent, product: Fields = {}): Sent {
  const short = Object.entries(changes).map(([name, value]) => [
    name,
    typeof value === 'string' ? cutText(value, LONGEST_TEXT) : value,
  ])
  const kept: Sent = Object.fromEntries(short)
  const bytes = JSON.stringify({ ...product, ...kept }).length
  if (bytes > MOST_BYTES && bytes > JSON.stringify(product).length + LITTLE)
    throw new Refusal(413, 'This product is too large. Please shorten its texts and save it again.')
  return kept
}

async function keptPictures(
  records: RecordWriter,
  businessId: number,
  { product_images }: Fields,
): Promise<Fields> {
  return product_images == null
    ? {}
    : { product_images: await keptProductPictures(records, businessId, product_images) }
}

/** The next whole numbers of each branch. None is given twice, not even when its product is deleted. */
async function nextItemCodes(records: RecordWriter, rows: NewRow[]): Promise<number[]> {
  const next = new Map<number, number>()
  for (const branchId of new Set(rows.map(row => row.branch_id ?? 0))) {
    const count = rows.filter(row => (row.branch_id ?? 0) === branchId).length
    const [counter] = await records.query<{ last_code: number }>(
      `insert into item_codes values ($1, $2, $3)
       on conflict (business_id, branch_id) do update set last_code = item_codes.last_code + $3
       returning last_code`,
      [records.businessIds[0], branchId, count],
    )
    next.set(branchId, (counter?.last_code ?? count) - count)
  }
  return rows.map(row => {
    const code = (next.get(row.branch_id ?? 0) ?? 0) + 1
    next.set(row.branch_id ?? 0, code)
    return code
  })
}

/** Stock changes by movements only. A corrected average cost is as new as stock that moved. */
export async function changeProduct(
  records: RecordWriter,
  product: ShopRecord,
  changes: Fields,
  personId: number,
): Promise<Fields> {
  const { stock, item_code, initial_stock, ...others } = changes
  const code = String(item_code ?? '').trim()
  if (code) await skipItemCodes(records, product, [code])
  const kept = {
    ...others,
    ...printedStickers(product, others),
    ...(await keptPictures(records, product.business_id, others)),
    ...(code && { item_code: code }),
    ...(others.average_cost !== undefined && { _stock_updated_at: records.time.toISOString() }),
  }
  // However large an older product is, its price can change.
  return {
    ...keptSmall(kept, product),
    ...keptName(records, product, others, personId),
    ...(await keptPrice(records, product, others, personId)),
  }
}

/** A print or a cancel counts by what it took off, and once: its device may not know of the latest delivery. */
function printedStickers(product: ShopRecord, changes: Fields): Fields {
  if (!takesStickers(changes)) return {}
  const batch = stickerBatchOf(changes)
  if (batch === stickerBatchOf(product)) {
    const { barcode_sticker_status, barcode_sticker_count, barcode_last_print_count } = product
    return { barcode_sticker_status, barcode_sticker_count, barcode_last_print_count }
  }
  const end = changes.barcode_sticker_status === 'cancelled' ? 'cancelled' : 'printed'
  return stickersAfter(product, batch, readCount(changes.barcode_last_print_count), end)
}

/**
 * A code that staff chose is not given to another product later. Counting never reaches the longer ones, which are bar
 * codes: after one of them every new product would get a code of 13 digits.
 */
export async function skipItemCodes(records: RecordWriter, place: Place, codes: string[]): Promise<void> {
  const numbers = codes.filter(code => /^[1-9]\d{0,6}$/.test(code)).map(Number)
  if (numbers.length === 0) return
  await records.query(
    `insert into item_codes values ($1, $2, $3)
     on conflict (business_id, branch_id) do update set last_code = greatest(item_codes.last_code, $3)`,
    [place.business_id, place.branch_id ?? 0, Math.max(...numbers)],
  )
}
