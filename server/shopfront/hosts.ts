import { isIP } from 'node:net'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { bareDomain, type ShopChoices } from '../../common/shop/settings'
import type { Config } from '../config'
import type { Ground } from '../http/ground'
import { publicOriginOf } from '../http/originOf'
import { NOT_FOUND } from '../http/readRequests'
import { Refusal } from '../http/refusal'

const PLATFORM_NAMES = ['www', 'api', 'app', 'test', 'admin', 'mail']
const DOMAIN = /^(?=.{1,253}$)([a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z]([a-z0-9-]{0,61}[a-z0-9])$/

const isWithin = (host: string, domain: string) => domain !== '' && `.${host}`.endsWith(`.${domain}`)

export const isReservedSlug = ({ shops }: Config, slug: string) =>
  PLATFORM_NAMES.includes(slug) || shops.serverHosts.includes(`${slug}.${shops.platformDomain}`)

/** Why no business may have this domain; null when one may. */
export function faultOfDomain({ shops }: Config, request: FastifyRequest, domain: string) {
  if (!DOMAIN.test(domain)) return 'Invalid format'
  const own = [shops.platformDomain, ...shops.serverHosts, bareDomain(request.hostname), 'localhost']
  return own.some(host => isWithin(domain, host)) ? 'Invalid domain' : null
}

export function addressesOf(config: Config, request: FastifyRequest, shop: ShopChoices) {
  const { shopfront_slug: slug, custom_domain } = shop
  const { platformDomain } = config.shops
  const origin = publicOriginOf(config, request)
  const ownAddress = platformDomain
    ? `https://${slug}.${platformDomain}`
    : origin && `${origin}/app/store/${slug}`
  const platform_store_url = (slug && ownAddress) || null
  return { platform_store_url, store_url: custom_domain ? `https://${custom_domain}` : platform_store_url }
}

const SHOP_ROUTE = /^(\/api\/v1\/shopfront\/|\/app\/store\/|(\/pos)?\/upload\/)/
const SHOP_FILE = /^\/app\/(assets\/\w[\w.-]*|first\.js|[\w-]+\.(svg|png))(\?|$)/

/**
 * A shop's own host serves that shop and never the back office. Only a server that was told its own names looks at
 * hosts at all: else a business could enter one of them as its domain and lock everybody out.
 */
export function guardShopHosts(app: FastifyInstance, { config, database }: Ground): void {
  const { serverHosts, platformDomain } = config.shops
  if (serverHosts.length === 0) return

  /** Undefined where the host is no shop's; null for a shop that has no slug yet. */
  async function slugOf(host: string): Promise<string | null | undefined> {
    if (serverHosts.includes(host) || host === platformDomain || !host.includes('.') || isIP(host))
      return undefined
    if (isWithin(host, platformDomain)) {
      const name = host.slice(0, -platformDomain.length - 1)
      return PLATFORM_NAMES.includes(name) ? undefined : name
    }
    const [shop] = await database.query<{ slug: string | null }>(
      'select slug from shopfronts where custom_domain = $1',
      [host],
    )
    return shop?.slug
  }

  app.addHook('onRequest', async (request, reply) => {
    const slug = await slugOf(bareDomain(request.hostname))
    if (slug === undefined) return
    const route = request.routeOptions.url ?? ''
    if (slug && route === '/') return reply.redirect(`/app/store/${encodeURIComponent(slug)}`)
    const { slug: asked = slug } = request.params as { slug?: string } // the public routes' own parameter
    if (asked !== slug || !(SHOP_ROUTE.test(route) || SHOP_FILE.test(request.url)))
      throw new Refusal(404, NOT_FOUND)
  })
}
