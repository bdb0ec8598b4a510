/*
 * Loads a business together with its online shop and decides who may reach it. Both doors build on
 * the same select and on toShop: shoppers come in by slug and only while the shop is open, staff
 * by business and membership. The row's nullable columns and partial details become one flat Shop
 * with defaults, so that callers need not care whether a shopfront was ever saved.
 */
import type { FastifyRequest } from 'fastify'
import { z } from 'zod'
import type { Business } from '../../common/records/kinds'
import { DEFAULT_CURRENCY, type ShopChoices } from '../../common/shop/settings'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import { prepared, type Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { askedPlace } from '../sync/reads'

export const MANAGE_PATH = '/api/v1/shopfront-manage'
export const PUBLIC_PATH = '/api/v1/shopfront/:slug'

export type Shop = ShopChoices &
  Pick<Business, 'business_id' | 'business_name' | 'currency' | 'timezone' | 'city'>

/**
 * The shopfront's columns are null for a business that has not saved any settings yet.
 */
interface ShopRow {
  business_id: number
  business: Business
  is_open: boolean | null
  slug: string | null
  custom_domain: string | null
  details: Partial<ShopChoices> | null
}

/**
 * Ends inside the where clause, so that callers can append their own condition with "and". The
 * left join keeps businesses without a shopfront row.
 */
const SHOPS = `select business_id, businesses.data as business, is_open, slug, custom_domain, details
  from businesses left join shopfronts using (business_id) where deleted_at is null`

/**
 * Stored details are spread last and win over the defaults: details with only packing_charge 50
 * give 50 there and 0 for free_delivery_above. They would win over the fields above as well, so
 * slug, domain and the open flag must stay out of details.
 */
function toShop({ business_id, business, is_open, slug, custom_domain, details }: ShopRow): Shop {
  return {
    business_id,
    business_name: business.business_name,
    currency: business.currency || DEFAULT_CURRENCY,
    timezone: business.timezone,
    city: business.city,
    shopfront_enabled: is_open ?? false,
    shopfront_slug: slug,
    custom_domain,
    shop_name: '',
    shop_address: '',
    shop_phone: '',
    shop_email: '',
    shop_whatsapp: '',
    packing_charge: 0,
    free_delivery_above: 0,
    delivery_options: [],
    payment_options: [],
    ...details,
  }
}

/** Every business has one: closed and without an address until its owner says otherwise. */
export async function readShop(queries: Queries, businessId: number): Promise<Shop> {
  const [row] = await queries.query<ShopRow>(`${SHOPS} and business_id = $1`, [businessId])
  if (!row) throw new Refusal(404, 'No business found')
  return toShop(row)
}

const namedShop = z.object({ slug: z.string() })

/** The shop that a public request names. */
export async function requireOpenShop(queries: Queries, request: FastifyRequest): Promise<Shop> {
  const { slug } = namedShop.parse(request.params)
  // Matches the current slug only; former slugs do not open the shop here.
  const [row] = await queries.query<ShopRow>(prepared(`${SHOPS} and slug = $1`), [slug])
  if (!row) throw new Refusal(404, 'Store not found')
  // A missing shopfront row counts as closed, whereas a business counts as active unless is_active
  // is exactly false.
  if (!row.is_open || row.business.is_active === false)
    throw new Refusal(404, 'This store is closed at the moment.')
  return toShop(row)
}

/**
 * Query values are text, so "12" becomes 12. A value such as "0" or "abc" is refused and does not
 * fall back to the place of the request.
 */
const namedBusiness = z.object({ business_id: z.coerce.number().int().positive().optional() })

/** Who asks on the owner's side, and about which business: the one that he names, else the one that he works in. */
export async function requireShopStaff(queries: Queries, request: FastifyRequest) {
  const session = requireSession(request)
  const businessId = namedBusiness.parse(request.query).business_id ?? askedPlace(request).businessId
  // Membership is checked for the very business that is returned, so naming another one in the
  // query does not get round it.
  return { businessId, person: session.person, member: await requireMember(queries, session, businessId) }
}
