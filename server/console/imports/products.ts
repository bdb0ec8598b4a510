/*
 * Checks a batch of products sent for one place and stores the ones not imported before, together
 * with their opening stock movements. The form trims and bounds each value; the import then drops
 * known rows, refuses item codes already in use, finds or creates the categories and reserves ids.
 * Products and movements go out in one `createAll` call at the end. The order matters: known rows
 * must be gone before the codes are compared, or a batch sent again would be refused for its own
 * saved codes.
 */
import { z } from 'zod'
import {
  IMPORT_BATCH_SIZE,
  type ImportProduct,
  PRODUCT_IMPORT_FIELDS,
} from '../../../common/console/productImport'
import { moveStock } from '../../../common/products/stock'
import { inOneLine, plainText } from '../../../common/text/cleanText'
import { Refusal } from '../../http/refusal'
import { skipItemCodes } from '../../records/effects/products'
import { openingMovement } from '../../records/effects/stock'
import { listRecords } from '../../records/read'
import type { NewRow, RecordWriter } from '../../records/write'
import { type Destination, destinationForm, requireDestination, withoutImported } from './destination'

/**
 * Limits come from the shared field list. A field that has no `most` there gets 0, which lets
 * through only an empty text or the number zero.
 */
const mostOf = (id: keyof ImportProduct) => PRODUCT_IMPORT_FIELDS.find(field => field.id === id)?.most ?? 0
const text = (id: keyof ImportProduct) => z.string().trim().max(mostOf(id))
/**
 * Missing, null and blank values all end as null: "  " is trimmed to "", which `||` turns into
 * null.
 */
const optional = (id: keyof ImportProduct) =>
  text(id)
    .nullish()
    .transform(value => value || null)
/**
 * The lower bound is 0 unless given. Only `initial_stock` passes one, the negative of its upper
 * limit, because a shop may start with a shortage.
 */
const figure = (id: keyof ImportProduct, least = 0) => z.number().min(least).max(mostOf(id))

export const batchForm = destinationForm.extend({
  products: z
    .array(
      z.object({
        item_code: text('item_code').min(1),
        product_name: text('product_name').min(1),
        barcode: optional('barcode'),
        selling_price: figure('selling_price'),
        average_cost: figure('average_cost'),
        initial_stock: figure('initial_stock', -mostOf('initial_stock')),
        variant_name: optional('variant_name'),
        category_name: optional('category_name'),
        brand: optional('brand'),
      }),
    )
    .min(1)
    .max(IMPORT_BATCH_SIZE),
})

/**
 * Stores all of the products or none. A row is known by what it says, so that neither a batch that is sent again nor a
 * file that is imported again, in whatever batches, makes a product twice.
 */
export async function importProducts(
  records: RecordWriter,
  place: Destination,
  products: ImportProduct[],
  personId: number,
): Promise<void> {
  await requireDestination(records, place)
  const fresh = await withoutImported(records, 'products', place, products, (product, round) => [
    round,
    ...PRODUCT_IMPORT_FIELDS.map(({ id }) => product[id]),
  ])
  // A batch whose rows are all known ends here as a success, before codes, categories or ids are
  // touched.
  if (fresh.length === 0) return
  const missing = fresh.map(({ row }) => row)
  const codes = missing.map(product => product.item_code)
  await refuseTakenCodes(records, place, codes)
  await skipItemCodes(records, place, codes)
  const categories = await categoriesFor(records, place, missing, personId)
  // Ids are taken before the rows are built, since the opening movement is made from a product
  // that must already carry its id.
  const ids = await records.newIds(fresh.length)

  // `initial_stock` and `category_name` are taken out of `fields` so that they are not stored as
  // they came: they become `stock` and `category_id`.
  const rows = fresh.flatMap(
    ({ row: { initial_stock, category_name, product_name, ...fields }, localId }, index): NewRow[] => {
      const stock = moveStock(0, initial_stock)
      const product = {
        kind: 'products' as const,
        id: ids[index] as number, // as many as there are products
        local_id: localId,
        ...place,
        ...fields,
        product_name: inOneLine(product_name),
        stock,
        category_id: categories.get(plainText(category_name)) ?? null,
        is_active: true,
        status: 'active',
        created_by: personId,
        _stock_updated_at: records.time.toISOString(),
      }
      // Without stock there is nothing to move, so the product stands alone.
      if (stock === 0) return [product]
      const opening = openingMovement(product, { id: null, localId: null, name: null })
      // A quantity is written as a positive number and the direction says the rest: a stock of -5
      // becomes an 'out' movement of 5.
      return [product, stock > 0 ? opening : { ...opening, movement_type: 'out', quantity: -stock }]
    },
  )
  await records.createAll(rows)
}

async function refuseTakenCodes(records: RecordWriter, place: Destination, codes: string[]): Promise<void> {
  // The first half finds codes held by undeleted products of the business, counting those without
  // a branch as this branch's. The second finds codes repeated within the batch. Both ignore case,
  // so "a1" and "A1" clash.
  const taken = await records.query<{ code: string }>(
    `(select data->>'item_code' as code from products
       where business_id = $1 and coalesce(branch_id, $2) = $2 and deleted_at is null
         and lower(data->>'item_code') = any(array(select lower(code) from unnest($3::text[]) code)))
     union select min(code) from unnest($3::text[]) code group by lower(code) having count(*) > 1
     order by code`,
    [place.business_id, place.branch_id, codes],
  )
  if (taken.length === 0) return
  // At most ten codes are named: with 13 taken, the message ends in "and 3 more".
  const named = taken.slice(0, 10).map(({ code }) => code)
  const more = taken.length > named.length ? ` and ${taken.length - named.length} more` : ''
  throw new Refusal(
    409,
    `These item codes belong to other products of this branch: ${named.join(', ')}${more}. Change them in the file and import it again; saved rows are not doubled.`,
  )
}

/** The ids of the business's categories by their plain names, with those that it lacked. */
async function categoriesFor(
  records: RecordWriter,
  place: Destination,
  products: ImportProduct[],
  personId: number,
) {
  const names = products.flatMap(product => product.category_name ?? [])
  if (names.length === 0) return new Map<string, number>()
  const saved = await listRecords(records, 'categories', place.business_id)
  const seen = new Set(saved.map(category => plainText(category.category_name)))
  // `seen.add` returns the set, which is truthy, so the first spelling of a new name is kept and
  // later ones with the same plain name are dropped.
  const missing = names.filter(name => !seen.has(plainText(name)) && seen.add(plainText(name)))
  const created = await records.createAll(
    missing.map(category_name => ({
      kind: 'categories',
      ...place,
      category_name,
      is_active: true,
      created_by: personId,
    })),
  )
  return new Map([...saved, ...created].map(category => [plainText(category.category_name), category.id]))
}
