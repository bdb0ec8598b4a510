import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import type { PublicShop } from '../../common/shop/catalogue'
import { limitPerMinute, lineOf, networkOf, oneByOne } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { announceOrder } from '../push/deeds'
import { listShopCategories, listShopProducts, productsQuery, readShopCollections } from './catalogue'
import { readPublishedDesign } from './design/designs'
import { findFate } from './orders/orderBook'
import { placeOrder } from './orders/placeOrder'
import { PUBLIC_PATH, requireOpenShop } from './shop'
import { shopperRoutes } from './shoppers/routes'

/** 200 products with long names. */
const MAX_ORDER_BYTES = 500_000
/** For each shop. Not lower: strangers on one mobile network share an address. */
const ORDERS_PER_MINUTE = 10

/** Of one line. They stay on the disk, which is everybody's. */
const GOODS_A_DAY = 100_000
/** As many take as much as one of the goods, with its name and picture. */
const BYTES_OF_WORDS = 1000

/** An order of one piece may bring ten thousand bytes of notes. */
export function goodsOf(order: unknown): number {
  const { items, ...words } = Object(order)
  const count = Array.isArray(items) ? items.length : 1
  return count + Math.floor(Buffer.byteLength(JSON.stringify(words)) / BYTES_OF_WORDS)
}

const sentOrder = z.object({ order_key: z.string() })

export async function publicShopRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database, config } = ground
  const takeTurn = oneByOne()
  const answer =
    <Result>(read: (businessId: number, query: unknown) => Promise<Result>) =>
    (request: FastifyRequest) =>
      takeTurn(request, async () => {
        const { business_id } = await requireOpenShop(database, request)
        return read(business_id, request.query)
      })
  const mayOrder = limitPerMinute(app, ORDERS_PER_MINUTE)
  const mayKeep = limitPerMinute(app, GOODS_A_DAY, { minutes: 24 * 60 })

  async function readShop(request: FastifyRequest): Promise<PublicShop> {
    const shop = await requireOpenShop(database, request)
    return {
      business_name: shop.business_name,
      shop_name: shop.shop_name,
      currency: shop.currency,
      timezone: shop.timezone,
      // A shop has its colours and pictures in its design.
      theme_color: null,
      logo_url: null,
      homepage_config: await readPublishedDesign(database, shop.business_id),
      whatsapp: shop.shop_whatsapp,
      phone: shop.shop_phone,
      address: shop.shop_address,
      city: shop.city,
      email: shop.shop_email,
      delivery_options: shop.delivery_options,
      payment_options: shop.payment_options,
      packing_charge: shop.packing_charge,
      free_delivery_above: shop.free_delivery_above,
      chat_url: config.shops.chatUrl,
    }
  }
  app.get(PUBLIC_PATH, request => takeTurn(request, () => readShop(request)))

  const listCategories = (businessId: number) => listShopCategories(database, businessId)
  const listProducts = (businessId: number, query: unknown) =>
    listShopProducts(database, businessId, productsQuery.parse(query))
  app.get(`${PUBLIC_PATH}/products`, answer(listProducts))
  app.get(`${PUBLIC_PATH}/categories`, answer(listCategories))
  app.get(
    `${PUBLIC_PATH}/homepage`,
    answer(async id => ({ categories: await listCategories(id) })),
  )
  app.get(
    `${PUBLIC_PATH}/collections`,
    answer(id => readShopCollections(database, id)),
  )

  for (const [path, source] of [
    ['orders', 'shopfront'],
    ['orders/whatsapp', 'whatsapp'],
  ] as const)
    app.post(`${PUBLIC_PATH}/${path}`, { bodyLimit: MAX_ORDER_BYTES }, async request => {
      const shop = await requireOpenShop(database, request)
      if (!mayOrder(`${shop.business_id} ${networkOf(request.ip)}`))
        throw new Refusal(429, 'Too many orders at once. Please try again in a minute.')
      const line = lineOf(request.ip)
      if (!mayKeep(line, 0)) throw new Refusal(429, 'Too many orders today. Please go on tomorrow.')
      const { news, ...placed } = await placeOrder(database, shop, source, request.body)
      // What was refused keeps nothing, and others share the line.
      mayKeep(line, goodsOf(request.body))
      if (news) announceOrder(ground, shop, placed, news)
      return placed
    })

  // Not by its address, which is logged on the way: whoever knows the key may change the order.
  app.post(`${PUBLIC_PATH}/orders/fate`, request =>
    takeTurn(request, async () => {
      const { business_id } = await requireOpenShop(database, request)
      return findFate(database, business_id, sentOrder.parse(request.body).order_key)
    }),
  )

  await app.register(shopperRoutes, ground)
}
