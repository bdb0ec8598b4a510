/*
 * Gives shoppers accounts at one shop: registering, signing in, and keeping favourites, cart,
 * orders and contact details. Register and login pass businessAtDoor, which finds the open shop
 * and limits tries, and both end in signIn with a new token. The other routes go through
 * forShopper, which finds the shopper by shop and token before the route's own answer runs. What
 * they change goes through set, tied to that shopper's row.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { toCartLine } from '../../../common/shop/cart'
import { normaliseMessagingNumber } from '../../../common/shop/messages'
import { hashSecret, matchesSecret, NOBODY } from '../../accounts/passwords'
import { firstOf } from '../../database/database'
import { limitAddresses, limitPerMinute, lineOf, oneByOne } from '../../http/addressLimit'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { findShopProducts } from '../catalogue'
import { listOrders, requireOrder, summaryOf } from '../orders/orderBook'
import { PUBLIC_PATH, requireOpenShop } from '../shop'
import { findShopper, refuseTaken, type Shopper, shopperText, signIn } from './shoppers'

const PATH = `${PUBLIC_PATH}/customer`
/**
 * Register and login share this allowance, since both go through the same limiter.
 */
const TRIES_PER_MINUTE = 10
/** Of one line. They stay for good. */
const ACCOUNTS_A_DAY = 10_000
const MOST_FAVOURITES = 1000

/**
 * Missing, null and empty all become null. The texts are trimmed first, so blanks alone count as
 * empty too.
 */
const optional = (text: z.ZodString) => text.nullish().transform(typed => typed || null)
/**
 * A phone number needs seven digits with anything between them: 077-123 4567 passes, 12345 does
 * not. Empty is allowed here, because contactOf checks that one of the two contacts is there.
 */
const profile = z.object({
  name: shopperText('name', 200).min(1, 'Please enter your name.'),
  phone: optional(shopperText('phone number', 40).regex(/^$|(\d\D*){7}/, 'Please check your phone number.')),
  email: optional(
    shopperText('email', 200)
      .toLowerCase()
      .regex(/^$|^[^\s@]+@[^\s@]+$/, 'Please check your email.'),
  ),
})
const password = z.string().min(6, 'A password needs at least 6 characters.').max(200)
const registerForm = profile.extend({ password })
/**
 * Sets no least length, so a password that is too short is answered as wrong, like any other.
 */
const loginForm = z.object({ identifier: z.string().trim().toLowerCase(), password: z.string().max(200) })
const tokenForm = z.object({ token: z.string().nullish() })
/**
 * Serves for quantities too: a whole number from 1 up.
 */
const id = z.number().int().positive()
/**
 * Without `favourite` the present state is turned round; with it, the request says which state it
 * wants.
 */
const favouriteForm = z.object({ product_id: id, favourite: z.boolean().optional() })
const cartForm = z.object({ items: z.array(z.object({ product_id: id, quantity: id })).max(200) })
const orderForm = z.object({ order_id: id })
const addressForm = z.object({ address: optional(shopperText('address', 1000)) })

/** Name, phone, its digits and e-mail, as the statements take them. */
function contactOf({ name, phone, email }: z.infer<typeof profile>) {
  // Sign-in goes by phone or email, so an account with neither could not be entered again.
  if (!phone && !email) throw new Refusal(422, 'Phone or email required')
  // The order has to match the placeholders of both users: $2 to $5 when registering, $3 to $6 in
  // update-profile.
  return [name, phone, normaliseMessagingNumber(phone), email]
}

export async function shopperRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  const mayTry = limitAddresses(app, TRIES_PER_MINUTE)
  const mayJoin = limitPerMinute(app, ACCOUNTS_A_DAY, { minutes: 24 * 60 })

  async function businessAtDoor(request: FastifyRequest): Promise<number> {
    // The shop comes first, so a wrong or closed address gives 404 before the limiter is asked.
    const { business_id } = await requireOpenShop(database, request)
    if (!mayTry(request)) throw new Refusal(429, 'Too many tries. Please wait a minute and try again.')
    return business_id
  }

  app.post(`${PATH}/register`, async request => {
    const businessId = await businessAtDoor(request)
    const form = registerForm.parse(request.body)
    // Asked after parsing, so a form with mistakes does not use up the day's allowance.
    if (!mayJoin(lineOf(request.ip)))
      throw new Refusal(429, 'Too many accounts were made today. You can order without one.')
    // contactOf runs before the hashing, so a form without phone and email is refused before that
    // work is done.
    const [shopper] = await database
      .query<Shopper>(
        `insert into shoppers (business_id, name, phone, phone_digits, email, password_hash)
         values ($1, $2, $3, $4, $5, $6) returning *`,
        [businessId, ...contactOf(form), await hashSecret(form.password, request)],
      )
      .catch(refuseTaken)
    if (!shopper) throw new Error('The account was not stored.')
    return signIn(database, shopper)
  })

  app.post(`${PATH}/login`, async request => {
    const businessId = await businessAtDoor(request)
    const { identifier, password } = loginForm.parse(request.body)
    // An @ decides which column is searched, and only these two fixed names enter the statement. A
    // phone number is normalised as it was when stored, so its spelling may differ.
    const isEmail = identifier.includes('@')
    const [shopper] = await database.query<Shopper>(
      `select * from shoppers where business_id = $1 and ${isEmail ? 'email' : 'phone_digits'} = $2`,
      [businessId, isEmail ? identifier : normaliseMessagingNumber(identifier)],
    )
    // Without an account the password is compared with NOBODY, and both failures get the same
    // answer, which does not tell whether the account exists.
    const matches = await matchesSecret(password, shopper?.password_hash ?? NOBODY, request)
    if (!shopper || !matches) throw new Refusal(401, 'Wrong phone, email or password.')
    return signIn(database, shopper)
  })

  // Made once for all the paths below, so that requests to different paths take turns with each
  // other as well.
  const takeTurn = oneByOne()
  // The token comes in the body, which is why even the reading routes are POST. It is looked up
  // within the shop of the address, so a token from another shop gives 401. The body is passed on
  // unparsed, and each answer checks the fields it needs.
  function forShopper(path: string, answer: (shopper: Shopper, body: unknown) => Promise<unknown>): void {
    app.post(`${PATH}/${path}`, request =>
      takeTurn(request, async () => {
        const { business_id } = await requireOpenShop(database, request)
        const shopper = await findShopper(database, business_id, tokenForm.parse(request.body).token)
        if (!shopper) throw new Refusal(401, 'Your sign-in has ended. Please sign in again.')
        return answer(shopper, request.body)
      }),
    )
  }

  /** The values of `columns` begin at $3. */
  async function set({ business_id, id }: Shopper, columns: string, values: unknown[]) {
    // `columns` becomes part of the statement and must be fixed text; what the shopper typed
    // belongs in `values`. A phone or email that is already taken comes back as 409.
    await database
      .query(`update shoppers set ${columns} where business_id = $1 and id = $2`, [
        business_id,
        id,
        ...values,
      ])
      .catch(refuseTaken)
    return { success: true }
  }

  forShopper('favourites', async shopper => ({ product_ids: shopper.favourites }))

  forShopper('favourites/toggle', (shopper, body) => {
    const { product_id, favourite = !shopper.favourites.includes(product_id) } = favouriteForm.parse(body)
    // The product is removed first and then put in front if wanted, so it cannot stand there
    // twice. With 5, 7 stored, switching 7 on gives 7, 5, and switching it off gives 5.
    const favourites = '$4::bigint[] || array_remove(favourites, $3)'
    return set(shopper, `favourites = ${firstOf(favourites, MOST_FAVOURITES)}`, [
      product_id,
      favourite ? [product_id] : [],
    ])
  })

  forShopper('cart', async ({ business_id, cart }) => {
    // The cart holds only ids and quantities; the rest is read from the products at each request.
    // Lines whose product is not found are left out of the answer but stay in the stored cart.
    const ids = cart.map(line => line.product_id)
    const products = await findShopProducts(database, business_id, ids)
    return cart.flatMap(({ product_id, quantity }) => {
      const product = products.get(product_id)
      return product ? toCartLine(product, quantity) : []
    })
  })

  // Replaces the whole cart, so an empty list clears it. The lines are sent as one JSON text.
  forShopper('cart/sync', (shopper, body) =>
    set(shopper, 'cart = $3', [JSON.stringify(cartForm.parse(body).items)]),
  )

  forShopper('orders', async ({ business_id, id }) =>
    (await listOrders(database, business_id, { shopperId: id, limit: 200 })).map(summaryOf),
  )

  forShopper('order-detail', async ({ business_id, id }, body) => {
    // The shopper's own id goes along, so an order is looked up as his and not by its number
    // alone.
    const { agreed } = await requireOrder(database, business_id, orderForm.parse(body).order_id, id)
    return { items: agreed.items, customer_address: agreed.customer_address }
  })

  // Writes all four columns: a phone or email left out of the form is cleared, not kept.
  forShopper('update-profile', (shopper, body) =>
    set(shopper, 'name = $3, phone = $4, phone_digits = $5, email = $6', contactOf(profile.parse(body))),
  )

  forShopper('update-address', (shopper, body) =>
    set(shopper, 'address = $3', [addressForm.parse(body).address]),
  )
}
