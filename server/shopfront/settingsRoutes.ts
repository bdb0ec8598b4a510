/*
 * Lets staff read and change the settings of their online shop, and ask beforehand whether a slug
 * or domain is free. A change is parsed, checked for reserved names, proved if it brings a new
 * domain, and then stored in one statement inside a transaction. The old settings are read before
 * that write, because both the domain proof and the notice to managers depend on what has changed.
 * Slug and domain have columns of their own, while the descriptive fields and charges share the
 * details column.
 */
import { isDeepStrictEqual } from 'node:util'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { TOO_LARGE_RUPEES, toCents, toRupees } from '../../common/money'
import {
  bareDomain,
  type DeliveryOption,
  isShopSlug,
  type PaymentOption,
  type ShopChoices,
  type ShopSettings,
} from '../../common/shop/settings'
import { requireSession } from '../accounts/gate'
import { requireFullRole } from '../accounts/rights'
import { firstOf, isTaken, type Queries } from '../database/database'
import type { FormFields } from '../http/formFields'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { tellManagers } from '../push/deeds'
import { countVisibleProducts } from './catalogue'
import { isProved, requireProof } from './domainProof'
import { addressesOf, faultOfDomain, isReservedSlug } from './hosts'
import { MANAGE_PATH, readShop, requireShopStaff } from './shop'

/** Nobody may keep all good addresses from the others. */
const MOST_FORMER_SLUGS = 10

/**
 * Given for a reserved slug, for one that another shop has or had, and for one lost to a
 * simultaneous save.
 */
const SLUG_TAKEN = 'This store URL is already taken. Please choose another one.'

const text = (longest: number) => z.string().max(longest, `A text here can have ${longest} letters at most.`)
/**
 * The limits apply to the number as sent, before it goes through cents and back. TOO_LARGE_RUPEES
 * itself is already refused.
 */
const amount = z
  .number('Please enter the charge as a number.')
  .min(0, 'A charge cannot be less than 0.')
  .lt(TOO_LARGE_RUPEES, 'This amount is too large.')
  .transform(rupees => toRupees(toCents(rupees)))
/**
 * A name of blanks only is refused, and a missing description becomes an empty text, so a parsed
 * option has both.
 */
const option = {
  id: text(80).min(1),
  name: text(200).regex(/\S/, 'Every option needs a name.'),
  description: text(500).default(''),
}
const deliveryOption = z.object({ ...option, charge: amount } satisfies FormFields<DeliveryOption>)
const paymentOption = z.object({
  ...option,
  icon: text(8).optional(),
  instructions: text(2000).optional(),
} satisfies FormFields<PaymentOption>)

/**
 * Since every field is optional, a request can send just what it changes. A field left out keeps
 * its stored value, an empty custom_domain removes the domain, and a list that is sent replaces
 * the stored list whole.
 */
const settingsForm = z
  .object({
    shopfront_enabled: z.boolean(),
    shopfront_slug: z
      .string()
      .refine(isShopSlug, 'A store URL has 3 to 50 lowercase letters, numbers and hyphens.'),
    custom_domain: z.string().transform(bareDomain),
    shop_name: text(200),
    shop_address: text(500),
    shop_phone: text(40),
    shop_email: text(200).regex(/^$|^[^\s@]+@[^\s@]+$/, 'Please check the email address.'),
    shop_whatsapp: text(40),
    packing_charge: amount,
    free_delivery_above: amount,
    delivery_options: z.array(deliveryOption).max(50),
    payment_options: z.array(paymentOption).max(50),
  } satisfies FormFields<ShopChoices>)
  .partial()

/**
 * Takes any text, so a badly formed slug is answered as not available instead of failing as a bad
 * request.
 */
const slugQuery = z.object({ slug: z.string() })
const domainQuery = z.object({ domain: z.string().transform(bareDomain) })

/** Every member reads the shop's settings; owners and admins change them. */
export async function shopSettingsRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database, config } = ground
  async function settingsOf(request: FastifyRequest, businessId: number): Promise<ShopSettings> {
    // Timezone and city come along with the shop but are not part of the settings, so they are
    // left out of the answer.
    const { timezone, city, ...shop } = await readShop(database, businessId)
    return {
      ...shop,
      ...addressesOf(config, request, shop),
      published_products: await countVisibleProducts(database, businessId),
      platform_domain: config.shops.platformDomain,
      chat_url: config.shops.chatUrl,
    }
  }

  // `isSo` becomes part of the statement, so it must be a condition written in the code; what was
  // typed goes in as $1. The asking business is left out of the search, so its own slug, former
  // slug or domain counts as free.
  async function isFree(queries: Queries, isSo: string, name: string, businessId: number) {
    const sql = `select from shopfronts where business_id <> $2 and (${isSo})`
    return (await queries.query(sql, [name, businessId])).length === 0
  }
  const isSlugFree = (queries: Queries, slug: string, businessId: number) =>
    isFree(queries, 'slug = $1 or $1 = any(former_slugs)', slug, businessId)

  /** Domains are sold, or lapse: whoever proves one has it, unless the business that had it still does so, too. */
  async function takeDomain(domain: string, businessId: number): Promise<void> {
    // Throws without proof, before anything is taken from another business.
    await requireProof(ground, domain, businessId)
    const [former] = await database.query<{ business_id: number }>(
      'select business_id from shopfronts where custom_domain = $1 and business_id <> $2',
      [domain, businessId],
    )
    // If the former business still proves the domain, its row stays as it is, and the save that
    // follows ends in the conflict answer for shopfronts_domain.
    if (!former || (await isProved(ground, domain, former.business_id))) return
    // Asks for the domain again, so a business that has meanwhile moved to another one keeps its
    // new domain.
    await database.query(
      'update shopfronts set custom_domain = null where business_id = $1 and custom_domain = $2',
      [former.business_id, domain],
    )
    tellManagers(ground, former.business_id, {
      title: 'Online shop',
      body: `${domain} belongs to somebody else now, and no longer opens your shop`,
      url: '?page=shopfront',
    })
  }

  app.get(`${MANAGE_PATH}/settings`, async request =>
    settingsOf(request, (await requireShopStaff(database, request)).businessId),
  )

  app.patch(`${MANAGE_PATH}/settings`, async request => {
    const { businessId, person, member } = await requireShopStaff(database, request)
    requireFullRole(member)
    // These three have columns of their own; whatever else was sent goes into details.
    const { shopfront_enabled, shopfront_slug, custom_domain, ...details } = settingsForm.parse(request.body)
    // Both checks are skipped for a field that was not sent, and the second also for an empty
    // domain, which only removes the stored one.
    if (shopfront_slug && isReservedSlug(config, shopfront_slug)) throw new Refusal(409, SLUG_TAKEN)
    if (custom_domain && faultOfDomain(config, request, custom_domain))
      throw new Refusal(422, 'This domain cannot be used for a shop. Please enter a domain of your own.')
    // Must be read before the write: the domain and the payment details are compared with it
    // below.
    const shop = await readShop(database, businessId)
    // Proof is asked only for a domain that differs from the stored one, so saving the same form
    // again needs none. A platform owner skips this step, and a domain still held by another shop
    // then ends in the conflict answer.
    if (custom_domain && custom_domain !== shop.custom_domain && !requireSession(request).isPlatformOwner)
      await takeDomain(custom_domain, businessId)
    try {
      // The slug is checked after the write but within the transaction, so that a refusal takes
      // the write back as well.
      await database.transaction(async tx => {
        // Creates the row on the first save and merges into it later. On an update, null keeps the
        // stored value, while an empty domain becomes null. Details are merged by top-level key.
        // The slug held before the update goes to the front of former_slugs and is removed from
        // its older place: with slug a and former b, a, c, the list becomes a, b, c. This happens
        // even when the slug stays the same, which does no harm, as isFree leaves out the own
        // business.
        await tx.query(
          `insert into shopfronts as stored (business_id, is_open, slug, custom_domain, details)
           values ($1, coalesce($2, false), $3, nullif($4, ''), $5)
           on conflict (business_id) do update set is_open = coalesce($2, stored.is_open), slug = coalesce($3, stored.slug),
             custom_domain = nullif(coalesce($4, stored.custom_domain), ''), details = stored.details || $5,
             former_slugs = ${firstOf('stored.slug || array_remove(stored.former_slugs, stored.slug)', MOST_FORMER_SLUGS)}`,
          [businessId, shopfront_enabled, shopfront_slug, custom_domain, details],
        )
        // Asked last: the former owner may have left it at this very moment.
        if (shopfront_slug && !(await isSlugFree(tx, shopfront_slug, businessId)))
          throw new Refusal(409, SLUG_TAKEN)
      })
    } catch (error) {
      // Two shops can save the same slug at once without seeing each other's row; the database
      // then refuses one of them. Former slugs are covered by the query above instead.
      if (isTaken(error, 'shopfronts_slug')) throw new Refusal(409, SLUG_TAKEN)
      if (isTaken(error, 'shopfronts_domain')) throw new Refusal(409, 'This domain is already in use.')
      throw error
    }
    // Shoppers read there whom they are to pay.
    const now = { ...shop, ...details }
    // Fields that were not sent are equal on both sides. The comparison goes into the lists,
    // because the parsed options are new objects even when nothing in them has changed.
    if (
      (['payment_options', 'shop_whatsapp'] as const).some(name => !isDeepStrictEqual(now[name], shop[name]))
    )
      tellManagers(ground, businessId, {
        title: 'Online shop',
        body: `how shoppers pay was changed · by ${person.full_name || person.username}`,
        url: '?page=shopfront',
      })
    // Reads the shop again, so the answer shows what was stored, not what was sent.
    return settingsOf(request, businessId)
  })

  app.get(`${MANAGE_PATH}/slug-check`, async request => {
    const { businessId } = await requireShopStaff(database, request)
    const { slug } = slugQuery.parse(request.query)
    // Only a hint for the form: somebody may take the slug before it is saved, so the save checks
    // again.
    return {
      available:
        isShopSlug(slug) && !isReservedSlug(config, slug) && (await isSlugFree(database, slug, businessId)),
    }
  })

  app.get(`${MANAGE_PATH}/domain-check`, async request => {
    const { businessId } = await requireShopStaff(database, request)
    const { domain } = domainQuery.parse(request.query)
    const reason = faultOfDomain(config, request, domain)
    if (reason) return { available: false, reason }
    // Says only whether another shop holds the domain. Proof is asked on saving, and with it a
    // domain shown here as unavailable may still be taken over.
    return { available: await isFree(database, 'custom_domain = $1', domain, businessId) }
  })
}
