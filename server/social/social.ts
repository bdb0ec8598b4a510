/*
 * Builds the object that the social routes share. A request passes through asker, which finds the
 * business and checks the right, then through linkOf, which loads the row and opens its tokens
 * into ready Graph clients; requireLink joins the two. saveLink goes the other way and seals the
 * tokens before they are stored. The settings are needed for a link but not for asker, so some
 * routes can answer while linking is switched off.
 */
import type { FastifyRequest } from 'fastify'
import { z } from 'zod'
import { type LinkedAssets, NOT_SWITCHED_ON } from '../../common/social/answers'
import { requireSession } from '../accounts/gate'
import { requireFullRole, requireMember, requireRight } from '../accounts/rights'
import { type Database, isTaken, type Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { originOf } from '../http/originOf'
import { Refusal } from '../http/refusal'
import { createVault } from '../secrets/vault'
import { askedPlace } from '../sync/reads'
import { type MetaGraph, metaGraph } from './graph'

export interface Tokens {
  user: string
  page: string
}

/** The accounts of a business, and the ways to them. */
export interface Link extends LinkedAssets {
  database: Database
  businessId: number
  publicOrigin: string
  tokens: Tokens
  asUser: MetaGraph
  asPage: MetaGraph
}

type Who = 'member' | 'productEditor' | 'manager' | 'platformOwner'

/**
 * Text from a query such as "7" becomes 7. Null or nothing is allowed and moves on to the next
 * source, while zero, negatives and words are refused.
 */
const namedBusiness = z.object({ business_id: z.coerce.number().int().positive().nullish() })

/**
 * Gives undefined for a shop without a link. The tokens are still sealed here, so callers that
 * only need the assets never open them.
 */
export async function findLink(queries: Queries, businessId: number) {
  const [row] = await queries.query<{ assets: LinkedAssets; tokens: string; connected_at: Date }>(
    'select assets, tokens, connected_at from social_links where business_id = $1',
    [businessId],
  )
  return row
}

export type Social = ReturnType<typeof createSocial>

/** What all routes of the social channels share: who may ask, the settings, and the sealed link. */
export function createSocial({ config, database }: Ground) {
  const vault = createVault(config)
  // The business is part of the label, and open must use the same label, so a sealed text is bound
  // to its own business.
  const seal = (secret: object, businessId: number) =>
    vault.seal(JSON.stringify(secret), `social ${businessId}`)

  function open<Secret>(sealed: string, businessId: number): Secret {
    const text = vault.open(sealed, `social ${businessId}`)
    // A text that cannot be opened is treated as an ended link, because a new sign-in replaces it.
    if (!text) throw new Refusal(409, 'The link to Meta has ended. Please sign in with Facebook again.')
    return JSON.parse(text)
  }

  function settings() {
    if (!config.social) throw new Refusal(503, NOT_SWITCHED_ON)
    return config.social
  }

  // An empty setting counts as not given; the last resort is the origin of the request itself.
  const publicOriginOf = (request: FastifyRequest) =>
    config.social?.publicOrigin || config.publicUrl || originOf(request)

  async function asker(request: FastifyRequest, who: Who) {
    const session = requireSession(request)
    // The query comes before the body, and both before the place the request otherwise names. A
    // GET has no body, hence the empty object.
    const businessId =
      namedBusiness.parse(request.query).business_id ??
      namedBusiness.parse(request.body ?? {}).business_id ??
      askedPlace(request).businessId
    // Membership is checked for every kind of asker; "member" needs nothing more, the others add
    // their own test.
    const member = await requireMember(database, session, businessId)
    if (who === 'manager') requireFullRole(member)
    if (who === 'productEditor') requireRight(member, 'products', 'edit')
    if (who === 'platformOwner' && !session.isPlatformOwner)
      throw new Refusal(403, 'Only the owner of the platform may do this.')
    return { businessId, member, personId: session.person.id }
  }

  // Checks no right, so callers must have called asker for this business first.
  async function linkOf(request: FastifyRequest, businessId: number): Promise<Link> {
    const app = settings()
    const row = await findLink(database, businessId)
    if (!row) throw new Refusal(409, 'This shop is not linked yet. Please sign in with Facebook first.')
    const tokens = open<Tokens>(row.tokens, businessId)
    return {
      ...row.assets,
      database,
      businessId,
      publicOrigin: publicOriginOf(request),
      tokens,
      asUser: metaGraph(app, tokens.user),
      asPage: metaGraph(app, tokens.page),
    }
  }

  async function requireLink(request: FastifyRequest, who: Who) {
    const { businessId, member } = await asker(request, who)
    return { ...(await linkOf(request, businessId)), member }
  }

  // A shop has one link: linking again replaces its assets and tokens and restarts connected_at.
  async function saveLink(businessId: number, assets: LinkedAssets, tokens: Tokens): Promise<void> {
    try {
      await database.query(
        `insert into social_links (business_id, assets, tokens) values ($1, $2, $3)
         on conflict (business_id) do update set assets = $2, tokens = $3, connected_at = now()`,
        [businessId, assets, seal(tokens, businessId)],
      )
    } catch (error) {
      // Only the clash over the phone number becomes a refusal the user can act on; other errors
      // pass through unchanged.
      if (!isTaken(error, 'social_links_phone')) throw error
      throw new Refusal(409, 'This WhatsApp number is linked to another business. Disconnect it there first.')
    }
  }

  return { database, settings, publicOriginOf, seal, open, asker, linkOf, requireLink, saveLink }
}
