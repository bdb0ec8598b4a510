/*
 * Sets up the social part of the server: it creates one shared Social object, hands it to the
 * route groups, and adds the routes about the link itself, from its status to its removal. Status
 * and hub also answer for a shop without a link, while the routes built on requireLink refuse
 * there. Changing the page reads anew what the user's token can reach, so a choice is judged by
 * the present state at Meta.
 */
import type { FastifyInstance } from 'fastify'
import { META_PATH, type MetaChoices, type MetaStatus } from '../../common/social/answers'
import type { Ground } from '../http/ground'
import { assetChoice, linkAssets, readReach } from './assets'
import { MARKED } from './catalog'
import { readAccountInfo, readHub } from './hub'
import { inboxRoutes } from './inbox'
import { labRoutes } from './labRoutes'
import { socialProductRoutes } from './productRoutes'
import { signInRoutes } from './signInRoutes'
import { createSocial, findLink } from './social'
import { webhookRoutes } from './webhook'

/** A business's Facebook Page, Instagram account, WhatsApp number and catalog. Their tokens stay here. */
export async function socialRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database, config } = ground
  const social = createSocial(ground)
  signInRoutes(app, social)
  socialProductRoutes(app, social)
  inboxRoutes(app, social)
  labRoutes(app, social)
  // register gives the webhook its own Fastify scope, so hooks and body parsers added to it do not
  // touch the other routes.
  await app.register(own => webhookRoutes(own, social))

  // A link still stored after the settings were taken away counts as none, so status and hub can
  // answer instead of failing with 503.
  const usableLink = async (businessId: number) =>
    config.social ? findLink(database, businessId) : undefined

  app.get(`${META_PATH}/status`, async (request): Promise<MetaStatus> => {
    const { businessId } = await social.asker(request, 'member')
    const link = await usableLink(businessId)
    // Every device asks when it starts: only a linked shop has its products counted.
    const [marked] = link
      ? await database.query<{ count: number }>(
          `select count(*) from products where business_id = $1 and ${MARKED}`,
          [businessId],
        )
      : []
    // Spreading a missing link adds nothing. The fields named after it win over assets of the same
    // name.
    return {
      ...link?.assets,
      connected: !!link,
      connected_at: link?.connected_at.toISOString(),
      platform_configured: !!config.social,
      catalog_published_products: marked?.count ?? 0,
      app_id: config.social?.appId,
      public_origin: social.publicOriginOf(request),
    }
  })

  app.get(`${META_PATH}/hub`, async request => {
    const { businessId } = await social.asker(request, 'manager')
    // linkOf refuses a shop without a link, so the row is looked up first and the hub gets null
    // instead.
    const link = (await usableLink(businessId)) ? await social.linkOf(request, businessId) : null
    return readHub(database, businessId, link)
  })

  app.get(`${META_PATH}/test/info`, async request =>
    readAccountInfo(await social.requireLink(request, 'manager')),
  )

  app.get(`${META_PATH}/choices`, async (request): Promise<MetaChoices> => {
    const link = await social.requireLink(request, 'manager')
    const { accounts: pages, ...rest } = (await readReach(social, link.tokens.user)).assets
    return {
      ...rest,
      pages,
      current_page_id: link.page_id,
      current_catalog_id: link.catalog_id,
      current_waba_id: link.waba_id,
    }
  })

  app.post(`${META_PATH}/page`, async request => {
    const { businessId, tokens, phone_number_id } = await social.requireLink(request, 'manager')
    // The phone number comes last in the spread, so the number already linked replaces one sent in
    // the body: this route changes the page, not the number.
    const choice = { ...assetChoice.parse(request.body), phone_number_id }
    return linkAssets(social, businessId, await readReach(social, tokens.user), choice)
  })

  /** Chats and orders are the shop's own, and stay. */
  app.delete(`${META_PATH}/disconnect`, async request => {
    const { businessId } = await social.asker(request, 'manager')
    // Called for its refusal alone: without the settings this answers 503 and deletes nothing.
    social.settings()
    // One statement removes both or neither. Waiting sign-ins must go too, or a key handed out
    // earlier could link the shop again after it was disconnected.
    await database.query(
      `with waiting as (delete from social_sign_ins where business_id = $1)
       delete from social_links where business_id = $1`,
      [businessId],
    )
    return { success: true }
  })
}
