/*
 * Collects what the shop's Meta pages show, from the outside service and from our own tables. For
 * the hub the questions run side by side: a part that the service refuses falls back to an empty
 * value, while a failing query of our own rejects the whole answer. The account details go the
 * other way and put the reason into the part that failed. The hub works without a link too, and
 * then asks the service nothing.
 */
import type { MessageTemplate, MetaAccountInfo, MetaHub, MetaHubOrder } from '../../common/social/answers'
import type { Queries } from '../database/database'
import type { OrderRow } from '../shopfront/orders/orderBook'
import { listCatalogItems, MARKED } from './catalog'
import { type MetaGraph, reasonOf } from './graph'
import { ORDER_SOURCE } from './orders'
import type { Link } from './social'

/** What cannot be read is left out: the orders are ours, and must show also while the service is away. */
const orElse = <Value>(asked: Promise<Value> | null | '' | undefined, otherwise: Value) =>
  Promise.resolve(asked || otherwise).catch(error => {
    // Called only for its throw: a Refusal passes and gives the fallback, any other error goes on
    // to the caller.
    reasonOf(error)
    return otherwise
  })

export async function readHub(queries: Queries, businessId: number, link: Link | null): Promise<MetaHub> {
  const phoneId = link?.phone_number_id
  // The results are taken by position, so a new question must keep its place in both lists. An
  // empty settings list leaves commerce undefined, hence the question marks below. In the product
  // query false sorts before true, which puts products not yet sent first.
  const [phone, [commerce], templates, items, orders, pos_products] = await Promise.all([
    orElse<{ verified_name?: string; quality_rating?: string }>(
      phoneId && link.asUser.get(phoneId, { fields: 'verified_name,quality_rating' }),
      {},
    ),
    orElse<{ is_catalog_visible?: boolean; is_cart_enabled?: boolean }[]>(
      phoneId &&
        link.asUser.list(`${phoneId}/whatsapp_commerce_settings`, 'is_catalog_visible,is_cart_enabled'),
      [],
    ),
    orElse<MessageTemplate[]>(
      link?.waba_id && link.asUser.list(`${link.waba_id}/message_templates`, 'name,language,status,category'),
      [],
    ),
    orElse(link && listCatalogItems(link), []),
    listChatOrders(queries, businessId),
    queries.query<MetaHub['catalog']['pos_products'][number]>(
      `select id, concat_ws(' - ', data->>'product_name', nullif(data->>'variant_name', '')) as name,
              data->>'item_code' as item_code,
              case when item is null then 'not_sent' else 'in_catalog' end as catalog_status
         from products left join social_catalog_items sent
           on sent.business_id = products.business_id and catalog_id = $2 and product_id = id
        where products.business_id = $1 and ${MARKED} order by item is not null, name limit 200`,
      [businessId, link?.catalog_id ?? ''],
    ),
  ])
  const hasSent = pos_products.some(product => product.catalog_status === 'in_catalog')
  // Takes any value as done: a phone id, a flag or a count, where 0 orders means not done.
  const phase = (id: string, done: unknown, title: string, text: string) => ({
    id,
    done: !!done,
    title,
    text,
  })
  return {
    whatsapp: {
      connected: !!link?.waba_id,
      display_phone: link?.display_phone,
      verified_name: phone.verified_name,
      quality_rating: phone.quality_rating,
      catalog_visible: commerce?.is_catalog_visible,
      cart_enabled: commerce?.is_cart_enabled,
    },
    facebook: { connected: !!link },
    instagram: { connected: !!link?.instagram_business_account_id },
    phases: [
      phase('link', phoneId, 'Link WhatsApp', 'Sign in with Facebook and choose this shop’s accounts.'),
      phase('catalog', hasSent, 'Fill the catalog', 'Add products with a photo and send them.'),
      phase('orders', orders.length, 'Take orders', 'A cart that a customer sends shows under Orders.'),
    ],
    orders,
    templates,
    catalog: { items, pos_products },
  }
}

/** Those that wait come first, however old they are. */
async function listChatOrders(queries: Queries, businessId: number): Promise<MetaHubOrder[]> {
  // False sorts before true, so pending orders lead and the newest ids follow within each group.
  // The limit of 100 therefore cuts off the oldest finished orders first.
  const rows = await queries.query<OrderRow>(
    `select * from shop_orders where business_id = $1 and order_source = $2
      order by status <> 'pending', id desc limit 100`,
    [businessId, ORDER_SOURCE],
  )
  // Amounts and names come from what was agreed with the order, not from today's products. The
  // first line of the notes is the heading that takeCart puts there, so "heading\nPlease hurry"
  // shows as "Please hurry". A cancelled order names no sale even if it has bills; otherwise the
  // first bill counts, while sale_number joins them all.
  return rows.map(({ id, order_number, status, bills, agreed }) => ({
    id,
    order_number,
    status,
    currency: agreed.currency,
    total: agreed.total,
    customer_name: agreed.customer_name,
    customer_phone: agreed.customer_phone,
    notes: agreed.notes.split('\n').slice(1).join('\n'),
    items: agreed.items.map(item => ({ ...item, name: item.product_name })),
    fulfilled_sale_id: status === 'cancelled' ? null : (bills[0]?.id ?? null),
    sale_number: bills.map(bill => bill.sale_number).join(', '),
  }))
}

export async function readAccountInfo(link: Link): Promise<MetaAccountInfo> {
  const { asPage, asUser, page_id } = link
  // Turns a refusal into an error field, so one account that cannot be read does not spoil the
  // others. Without an id nothing is asked.
  const read = async (
    graph: MetaGraph,
    id: string | null,
    fields: string,
  ): Promise<Record<string, string>> =>
    id
      ? graph.get<Record<string, string>>(id, { fields }).catch(error => ({ error: reasonOf(error) }))
      : { error: 'Not linked' }
  // The Page is asked twice on purpose: in a single call, a refusal of the figures would take the
  // name with it.
  const [page, figures, instagram, waba, catalog] = await Promise.all([
    read(asPage, page_id, 'name,category,link'),
    // These need a permission of their own.
    read(asPage, page_id, 'fan_count,followers_count,about'),
    read(asPage, link.instagram_business_account_id, 'username,name,followers_count,media_count,biography'),
    read(asUser, link.waba_id, 'name,status,country,currency'),
    read(asUser, link.catalog_id, 'name,product_count'),
  ])
  // Refused figures become a note beside the name. If the Page itself could not be read, only its
  // error is given.
  const more = figures.error ? { _permission_note: figures.error } : figures
  return { page: page.error ? page : { ...page, ...more }, instagram, waba, catalog }
}
