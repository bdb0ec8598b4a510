/*
 * Turns each marked product into a catalog entry, compares it with the copy kept in
 * social_catalog_items and sends what differs to the linked catalog. A sync first drops the rows
 * of other catalogs, then reads the changes, sends them in batches and records what was taken.
 * That table is the memory between runs, so a row of the linked catalog changes only after the
 * service has answered for its item. The batch sender and the small product helpers are exported
 * as well, so that other code names, prices and sends items in the same way.
 */
import { isDeepStrictEqual } from 'node:util'
import { toCents, toRupees } from '../../common/money'
import { uploadPath } from '../../common/pictures/pictureKinds'
import type { ShopRecord } from '../../common/records/kinds'
import type { CatalogItem, CatalogOutcome } from '../../common/social/answers'
import { publicImageUrl } from '../../common/social/publicImageUrl'
import { readNumber } from '../../common/text/numbers'
import { pauses } from '../http/pauses'
import { fairTurns } from '../http/turns'
import { type RecordRow, toRecord } from '../records/read'
import { readShop, type Shop } from '../shopfront/shop'
import { reasonOf } from './graph'
import type { Link } from './social'

const BATCH_SIZE = 1000
export const NO_CATALOG = 'No catalog is linked yet. Choose one in the settings of the Meta shop.'

/** SQL for the products that belong into the catalog. */
export const MARKED = `deleted_at is null and data->>'meta_catalog_published' in ('true', 't', '1')
  and coalesce(data->>'is_active', 'true') not in ('false', 'f', '0')`

/** Item codes repeat from branch to branch, and two businesses may share a catalog. */
export const retailerIdOf = (businessId: number, productId: number) => `pos-${businessId}-${productId}`

export const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
/**
 * A price that cannot be read counts as 0. The cart code compares this result strictly with the
 * price that the customer saw, so both sides must keep using this one function.
 */
export const priceOf = (product: ShopRecord) => toRupees(toCents(readNumber(product.selling_price) ?? 0))
/**
 * Blank parts drop out: "Shirt" with the variant "Red" gives "Shirt - Red", without a variant
 * "Shirt", and with neither "Product".
 */
export const titleOf = (product: ShopRecord) =>
  [product.product_name, product.variant_name].map(textOf).filter(Boolean).join(' - ') || 'Product'

/**
 * The order matters: product_images come before image_url, and the first that remains is the
 * default photo. A bare "a.jpg" has no slash or colon and becomes an upload path, while "/x/a.jpg"
 * and full addresses go on as they are.
 */
export const photosOf = (product: ShopRecord, { publicOrigin }: Link) =>
  [product.product_images, product.image_url]
    .flat()
    .map(textOf)
    // An imported product may name its photo by the file alone.
    .map(photo => (/^[^/:]+$/.test(photo) ? uploadPath('product', photo) : photo))
    .map(photo => publicImageUrl(photo, publicOrigin))
    .filter(Boolean)

/** A white list: the record also holds costs, suppliers and notes. */
function itemOf(product: ShopRecord, link: Link, shop: Shop, chosenPhoto: string | null) {
  const photos = photosOf(product, link)
  // Stock that cannot be read counts as 0. String() lets a real true and the texts 'true', 't' and
  // '1' pass the same test.
  const isAtHand =
    (readNumber(product.stock) ?? 0) > 0 ||
    ['true', 't', '1'].includes(String(product.allow_sale_out_of_stock))
  // This object is also what gets stored and compared at the next sync. A new or changed field
  // therefore makes the products look changed and sends them again, and a field left undefined
  // would be lost in the stored JSON and never compare equal. The chosen photo counts only while
  // the product still has it; otherwise the first photo is used.
  return {
    id: retailerIdOf(link.businessId, product.id),
    title: titleOf(product).slice(0, 200),
    description: (textOf(product.description) || titleOf(product)).slice(0, 9999),
    availability: isAtHand ? 'in stock' : 'out of stock',
    condition: 'new',
    price: `${priceOf(product).toFixed(2)} ${shop.currency}`,
    link: link.publicOrigin + (shop.shopfront_slug ? `/app/store/${shop.shopfront_slug}` : ''),
    image_link: photos.find(photo => photo === chosenPhoto) ?? photos[0] ?? '',
    brand: textOf(product.brand) || shop.shop_name || shop.business_name,
  }
}

interface BatchAnswer {
  handles?: string[]
  validation_status?: { retailer_id: string; errors?: { message: string }[] }[]
}

/** Gives the service's answer, and its reasons by the id of each item that it refused. */
export async function sendItems(link: Link, requests: { method: 'UPDATE' | 'DELETE'; data: object }[]) {
  const answer = await link.asUser.post<BatchAnswer>(`${link.catalog_id}/items_batch`, {
    item_type: 'PRODUCT_ITEM',
    allow_upsert: true,
    requests,
  })
  // An entry without errors is no refusal. A call that fails as a whole throws from post and never
  // gets here.
  const refused = new Map<string, string>()
  for (const { retailer_id, errors = [] } of answer.validation_status ?? [])
    if (errors.length > 0) refused.set(retailer_id, errors.map(error => error.message).join(' '))
  return { answer, refused }
}

/**
 * Serves both as a stored row and as a change to be sent. The photo is the choice made for the
 * product, null for none, and may differ from the image_link in the item.
 */
interface Sent {
  product_id: number
  item: ReturnType<typeof itemOf>
  photo: string | null
}

interface Scope {
  /** Also what has not changed since it was sent last. */
  full: boolean
  productId?: number
  /**
   * Replaces the stored choice for the products in scope; without it the earlier choice stays.
   */
  photo?: string
}

async function readChanges(link: Link, { full, productId, photo }: Scope) {
  const { database, businessId } = link
  const shop = await readShop(database, businessId)
  const rows = await database.query<RecordRow>(
    `select * from products where business_id = $1 and ($2::bigint is null or id = $2) and ${MARKED} order by id`,
    [businessId, productId],
  )
  // Must be narrowed by the same productId as the query above. If it read more, the surplus rows
  // would count as gone and be withdrawn.
  const sentRows = await database.query<Sent>(
    `select product_id, item, photo from social_catalog_items
      where business_id = $1 and catalog_id = $2 and ($3::bigint is null or product_id = $3)`,
    [businessId, link.catalog_id, productId],
  )
  // Starts with all that was sent, and each marked product takes its own entry out; what remains
  // is gone. With 1, 2 and 3 sent and 2, 3 and 4 marked, 1 is withdrawn, 4 is new, and 2 and 3 go
  // only if they differ.
  const left = new Map(sentRows.map(sent => [sent.product_id, sent]))
  const changes: (Sent & { isGone?: boolean })[] = []
  const pause = pauses()
  for (const row of rows) {
    await pause()
    const before = left.get(row.id)
    left.delete(row.id)
    const chosen = photo ?? before?.photo ?? null
    const item = itemOf(toRecord<'products'>(row), link, shop, chosen)
    if (full || !isDeepStrictEqual(item, before?.item))
      changes.push({ product_id: row.id, item, photo: chosen })
  }
  // The stored item travels along, because its id is needed for the withdrawal even when the
  // product itself can no longer be read.
  return [...changes, ...[...left.values()].map(sent => ({ ...sent, isGone: true }))]
}

/** Each holds a whole catalog until the service has taken it. */
const inTurn = fairTurns(4)

/** Sends the marked products, and withdraws those that are no longer marked or no longer there. */
export async function syncCatalog(link: Link, scope: Scope): Promise<CatalogOutcome> {
  if (!link.catalog_id) return { ok: false, synced: 0, error: NO_CATALOG, errors: [NO_CATALOG] }
  const send = () => sendChanges(link, scope)
  // A single product goes at once, without waiting for a turn behind whole catalogs.
  return scope.productId ? send() : inTurn(String(link.businessId), send)
}

async function sendChanges(link: Link, scope: Scope): Promise<CatalogOutcome> {
  // Each catalog that a shop was ever linked with would keep a copy of all its products.
  await link.database.query('delete from social_catalog_items where business_id = $1 and catalog_id <> $2', [
    link.businessId,
    link.catalog_id,
  ])
  const changes = await readChanges(link, scope)
  const errors: string[] = []
  let synced = 0
  try {
    while (changes.length > 0) {
      // Takes the batch out of the list, so 2500 changes go as 1000, 1000 and 500. If a call
      // fails, the batches before it are already recorded and the next sync finds the rest.
      const batch = changes.splice(0, BATCH_SIZE)
      const { refused } = await sendItems(
        link,
        batch.map(({ item, isGone }) =>
          isGone ? { method: 'DELETE', data: { id: item.id } } : { method: 'UPDATE', data: item },
        ),
      )
      for (const { item } of batch)
        if (refused.has(item.id)) errors.push(`${item.title}: ${refused.get(item.id)}`)
      // A refused change leaves its row as it was, so the next comparison finds the same
      // difference and tries again.
      const taken = batch.filter(({ item }) => !refused.has(item.id))
      const [gone, kept] = [taken.filter(change => change.isGone), taken.filter(change => !change.isGone)]
      await link.database.query(
        'delete from social_catalog_items where business_id = $1 and catalog_id = $2 and product_id = any($3)',
        [link.businessId, link.catalog_id, gone.map(change => change.product_id)],
      )
      // The columns are filled by position: business, catalog, then product_id, item and photo.
      // The table must keep that order. An empty list inserts nothing.
      await link.database.query(
        `insert into social_catalog_items
         select $1, $2, * from jsonb_to_recordset($3) as taken (product_id bigint, item jsonb, photo text)
         on conflict (business_id, catalog_id, product_id) do update set item = excluded.item, photo = excluded.photo`,
        [link.businessId, link.catalog_id, JSON.stringify(kept, wellFormed)],
      )
      synced += kept.length
    }
  } catch (error) {
    // Put first, because the first entry becomes the error of the outcome. reasonOf throws
    // anything but a Refusal on, so a database fault rejects the sync.
    errors.unshift(reasonOf(error))
  }
  return { ok: errors.length === 0, synced, error: errors[0], errors: errors.slice(0, 50) }
}

/** A text that was cut may end in half a character, which the database refuses. */
const wellFormed = (_name: string, value: unknown) =>
  typeof value === 'string' ? value.toWellFormed() : value

export const listCatalogItems = async (link: Link) =>
  link.catalog_id
    ? link.asUser.list<CatalogItem>(`${link.catalog_id}/products`, 'id,name,retailer_id,price,availability')
    : []

/** Shows the catalog, with its cart, in the chats of the linked number. Gives the state that it is in afterwards. */
export async function attachCatalog({ asUser, waba_id, catalog_id, phone_number_id }: Link): Promise<string> {
  if (!waba_id || !catalog_id) return 'missing_waba_or_catalog'
  try {
    const attached = await asUser.list<{ id: string }>(`${waba_id}/product_catalogs`, 'id')
    // Returns before the settings below are touched, so a catalog that is already attached keeps
    // whatever visibility was set for it.
    if (attached.some(({ id }) => id === catalog_id)) return 'already'
    if (phone_number_id)
      await asUser.post(`${phone_number_id}/whatsapp_commerce_settings`, {
        is_catalog_visible: true,
        is_cart_enabled: true,
      })
    await asUser.post(`${waba_id}/product_catalogs`, { catalog_id })
    return 'linked'
  } catch (error) {
    return reasonOf(error)
  }
}
