/*
 * Builds the SQL that reads products, categories, brands and tags for an online shop out of the
 * JSON in their records. The fragments rely on the aliases product and category and on $1 being
 * the business, so a query that uses them must keep all three. Listing, lookup and counting share
 * the condition SHOWN, while the collections can also cover every product that is not deleted.
 * What a shopper asks for travels as a parameter; only fixed text is pasted into the SQL.
 */
import { z } from 'zod'
import type {
  ShopCategory,
  ShopCollections,
  ShopProduct,
  ShopProductsPage,
} from '../../common/shop/catalogue'
import { prepared, type Queries } from '../database/database'
import { numberIn } from '../records/read'

/**
 * A missing field gives null, not false. In a where clause that drops the row, but in a select
 * list it needs a coalesce, as in_stock has.
 */
const isYes = (field: string) => `product.data->>'${field}' in ('true', 't', '1')`

/** To the letter the condition of the index `products_in_shop`. */
const VISIBLE = `product.deleted_at is null and ${isYes('shopfront_published')}
  and coalesce(product.data->>'is_active', 'true') not in ('false', 'f', '0')`

/** The products of a deleted branch stay, but no till could sell them any more. */
const SHOWN = `${VISIBLE} and coalesce(product.branch_id, 0) <> all(array(
  select id from branches where business_id = $1 and deleted_at is not null))`

/** Nearly all are numbers already, and reading them as text would take most of the time of a sorted page. */
const numberOf = (field: string) =>
  `case jsonb_typeof(product.data->'${field}') when 'number' then (product.data->'${field}')::numeric
   else ${numberIn(`product.data->>'${field}'`)} end`

const PRICE = numberOf('selling_price')
const STOCK = numberOf('stock')
/**
 * Missing, empty and all-space values become null alike, so a filter on them matches nothing.
 */
const textOf = (field: string) => `nullif(trim(product.data->>'${field}'), '')`

/** Imported products have their tags as text. */
const TAGS = `case jsonb_typeof(product.data->'tags')
  when 'array' then array(select trim(tag) from jsonb_array_elements_text(product.data->'tags') tag where trim(tag) <> '')
  when 'string' then array(select trim(tag, ' "[]') from unnest(string_to_array(product.data->>'tags', ',')) tag
                            where trim(tag, ' "[]') <> '')
  else '{}' end`

/**
 * The list is taken only if its first entry is a string. Otherwise image_url becomes a list of
 * one, and without that the list is empty, so the thumbnail is null.
 */
const IMAGES = `case when jsonb_typeof(product.data->'product_images'->0) = 'string'
    and jsonb_typeof(product.data->'product_images') = 'array' then product.data->'product_images'
  when ${textOf('image_url')} is not null then jsonb_build_array(product.data->>'image_url') else '[]' end`

/** It stands with each of its products. */
const CATEGORY_NAME = `left(category.data->>'category_name', 200)`

/**
 * The case keeps the cast away from anything but 1 to 16 digits: '12' becomes 12, while 'abc'
 * gives null and joins nothing. Without it one odd product would fail the whole query. Sixteen
 * digits always fit into a bigint.
 */
const isCategoryOf = (id: string) =>
  `category.business_id = $1 and category.deleted_at is null
   and category.id = case when ${id} ~ '^\\d{1,16}$' then (${id})::bigint end`

/** A white list: the record also holds costs, suppliers and notes. */
const PUBLIC_PRODUCTS = (products: string) => `select product.id,
    coalesce(product.data->>'product_name', '') as name, ${textOf('brand')} as brand,
    ${textOf('variant_name')} as variant, ${textOf('item_code')} as item_code, ${PRICE} as price,
    nullif(${numberOf('display_price')}, 0) as display_price, greatest(${STOCK}, 0) as stock,
    ${STOCK} > 0 or coalesce(${isYes('allow_sale_out_of_stock')}, false) as in_stock,
    (${IMAGES})->>0 as thumbnail, ${IMAGES} as images,
    category.id as category_id, ${CATEGORY_NAME} as category_name,
    ${textOf('description')} as description, ${TAGS} as tags
  from ${products} product left join categories category on ${isCategoryOf(`product.data->>'category_id'`)}`

/**
 * The id settles ties, so that products with the same name or price keep their places from one
 * page to the next. Each order is used twice, inside the page and around it.
 */
const ORDERS = {
  name: `lower(product.data->>'product_name'), product.id`,
  newest: 'product.id desc',
  price_asc: `${PRICE}, product.id`,
  price_desc: `${PRICE} desc, product.id`,
}

const filter = z.string().trim().max(200).default('')

/**
 * A bad limit, skip or sort falls back quietly: limit=500 gives 60 and skip=-1 gives 0. The
 * filters have no fallback, so one with more than 200 characters fails the parse.
 */
export const productsQuery = z.object({
  limit: z.coerce.number().int().min(1).max(60).catch(60),
  skip: z.coerce.number().int().min(0).catch(0),
  sort: z.enum(['name', 'newest', 'price_asc', 'price_desc']).catch('name'),
  category_id: filter,
  brand: filter,
  tag: filter,
  search: filter,
})

/**
 * Each entry receives the placeholder, such as $2, and not the value itself.
 */
const FILTERS = {
  category_id: (value: string) => `product.data->>'category_id' = ${value}`,
  brand: (value: string) => `lower(${textOf('brand')}) = lower(${value})`,
  tag: (value: string) => `exists (select from unnest(${TAGS}) tag where lower(tag) = lower(${value}))`,
  // strpos takes the text literally, so % and _ are ordinary characters here, which they would not
  // be with like.
  search: (value: string) =>
    `(strpos(lower(product.data->>'product_name'), lower(${value})) > 0
      or strpos(lower(product.data->>'brand'), lower(${value})) > 0)`,
}

export async function listShopProducts(
  queries: Queries,
  businessId: number,
  query: z.infer<typeof productsQuery>,
): Promise<ShopProductsPage> {
  // Empty filters drop out before the placeholders are numbered. With brand and search asked for,
  // brand is $2, search $3, the limit $4 and the offset $5; values must keep the same order.
  const asked = (['category_id', 'brand', 'tag', 'search'] as const).filter(name => query[name])
  const conditions = asked.map((name, index) => `and ${FILTERS[name](`$${index + 2}`)}`).join(' ')
  const matching = `from products product where product.business_id = $1 and ${SHOWN} ${conditions}`
  const values = [businessId, ...asked.map(name => query[name])]
  const order = `order by ${ORDERS[query.sort]}`
  // The page is cut first, so that only its products are put into their public form.
  const page = `(select id, data ${matching} ${order} limit $${values.length + 1} offset $${values.length + 2})`
  // The order is repeated outside because the join need not keep that of the inner page. The count
  // uses the same conditions without limit and offset, so it is the total over all pages.
  const [products, [count]] = await Promise.all([
    queries.query<ShopProduct>(prepared(`${PUBLIC_PRODUCTS(page)} ${order}`), [
      ...values,
      query.limit,
      query.skip,
    ]),
    queries.query<{ total: number }>(`select count(*) as total ${matching}`, values),
  ])
  return { products, total: count?.total ?? 0 }
}

/** Those of them that shoppers may see. */
export async function findShopProducts(queries: Queries, businessId: number, ids: number[]) {
  const products = await queries.query<ShopProduct>(
    `${PUBLIC_PRODUCTS('products')} where product.business_id = $1 and product.id = any($2) and ${SHOWN}`,
    [businessId, ids],
  )
  // Ids that are unpublished, deleted or of another business are simply absent, so a caller has to
  // expect fewer entries than it asked for.
  return new Map(products.map(product => [product.id, product]))
}

export async function countVisibleProducts(queries: Queries, businessId: number): Promise<number> {
  const [count] = await queries.query<{ total: number }>(
    `select count(*) as total from products product where business_id = $1 and ${SHOWN}`,
    [businessId],
  )
  return count?.total ?? 0
}

/** Shoppers know the visible products only; the owner designs with all that he has. */
type Among = 'visible' | 'available'
/**
 * Here 'available' also takes in products that are unpublished, inactive or left from a deleted
 * branch.
 */
const productsOf = (among: Among) =>
  `from products product where business_id = $1 and ${among === 'visible' ? SHOWN : 'deleted_at is null'}`

/** Nobody looks through more, and all go to each shopper. */
const MOST_NAMES = 5000

/** Those that have products, each with the photo of one of them. */
export function listShopCategories(queries: Queries, businessId: number, among: Among = 'visible') {
  // Products are grouped by the category id as text first, so each id is joined once. Ids that are
  // missing, malformed or of a deleted category fall out in the join. min passes over products
  // without a photo.
  return queries.query<ShopCategory>(
    `select category.id, ${CATEGORY_NAME} as name, product_count, image_url
       from (select data->>'category_id' as id, count(*) as product_count, min(data->'product_images'->>0) as image_url
               ${productsOf(among)} group by 1) used
       join categories category on ${isCategoryOf('used.id')}
      order by lower(category.data->>'category_name'), category.id limit ${MOST_NAMES}`,
    [businessId],
  )
}

export async function readShopCollections(
  queries: Queries,
  businessId: number,
  among: Among = 'visible',
): Promise<ShopCollections> {
  // 'Shoes' and 'shoes' become one entry, and min picks the spelling that serves as both id and
  // name. The brand and tag filters ignore case too, so that id finds the products of either
  // spelling. Names above 200 characters would be refused by those filters.
  const named = (names: string) =>
    queries.query<{ id: string; name: string }>(
      `select min(name) as id, min(name) as name from (select ${names} as name ${productsOf(among)}) names
        where length(name) <= 200 group by lower(name) order by lower(name) limit ${MOST_NAMES}`,
      [businessId],
    )
  const [categories, brand, tag] = await Promise.all([
    listShopCategories(queries, businessId, among),
    named(textOf('brand')),
    named(`unnest(${TAGS})`),
  ])
  return { category: categories.map(({ id, name }) => ({ id: String(id), name })), brand, tag }
}
