/*
 * Three routes for trying out a link by hand: one publishes a post, one puts a single product into
 * the catalog and one reads from the service. Each demands the platform owner before it looks at
 * the input, and then uses the same functions as the normal features, so a trial takes the same
 * path. What the service says goes back in the answer, with tokens taken out of the free reading.
 */
import { randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { META_PATH, POST_TARGETS } from '../../common/social/answers'
import { Refusal } from '../http/refusal'
import { NO_CATALOG, sendItems } from './catalog'
import { withoutSecrets } from './graph'
import { publish } from './posts'
import type { Social } from './social'

/**
 * The default makes a field that was left out an empty text, so the code below can trim and
 * compare it without a check.
 */
const text = z.string().max(10_000).default('')
const postQuery = z.object({ caption: text, image_url: text, targets: z.enum(POST_TARGETS) })
const productForm = z.object({
  name: z.string().trim().min(1, 'Product name is required.'),
  price: z.number().positive('Enter a valid price.'),
  currency: z.string().regex(/^[A-Z]{3}$/),
  image_url: z.string().trim().min(1, 'Image URL is required.'),
  description: text,
  retailer_id: text,
  link: text,
  brand: text,
  availability: z.string().default('in stock'),
})
/**
 * Serves the path and the fields on the way in, and the names of the properties on the way out.
 */
const hasNoToken = (asked: string) => !/access_token/i.test(asked)
const NO_TOKENS = 'Tokens stay on the server.'
/**
 * A path starts with a letter, digit or underscore and holds neither ".." nor "?", so the query
 * comes only from fields and limit. The limit arrives as text and is coerced.
 */
const graphQuery = z.object({
  path: z
    .string()
    .regex(/^(?!.*\.\.)\w[\w./-]{0,500}$/, 'A path has only letters, digits and _ . - / in it.')
    .refine(hasNoToken, NO_TOKENS),
  // Also under an alias, or inside another field.
  fields: z
    .string()
    .regex(/^[\w\s,.(){}]*$/, 'Fields are names with commas between them.')
    .refine(hasNoToken, NO_TOKENS)
    .optional(),
  limit: z.coerce.number().int().min(1).max(500).optional(),
})

/** For the platform's owner, who checks a link by hand. */
export function labRoutes(app: FastifyInstance, social: Social): void {
  app.post(`${META_PATH}/test/post`, async request => {
    const link = await social.requireLink(request, 'platformOwner')
    const { caption, image_url, targets: target } = postQuery.parse(request.query)
    // A refusal by the target shows as ok: false, but input that publish itself rejects throws and
    // fails the request. A blank image_url is dropped there, which leaves a post of text alone.
    const { ok, id, error } = (await publish(link, [target], { caption, photos: [image_url] }))[target] ?? {}
    return { ok, detail: error, [target]: target === 'facebook' ? { post_id: id } : { media_id: id } }
  })

  app.post(`${META_PATH}/catalog/add-product`, async request => {
    const link = await social.requireLink(request, 'platformOwner')
    const { name, price, currency, image_url, retailer_id, ...rest } = productForm.parse(request.body)
    if (!link.catalog_id) throw new Refusal(409, NO_CATALOG)
    // The rest is spread first so that the values below win, such as the name standing in for an
    // empty description. Without a retailer_id the entry gets a fresh lab- id; nothing is recorded
    // in social_catalog_items, so a sync does not withdraw it.
    const data = {
      ...rest,
      id: retailer_id.trim() || `lab-${randomUUID()}`,
      title: name,
      description: rest.description || name,
      price: `${price.toFixed(2)} ${currency}`,
      image_link: image_url,
      condition: 'new',
    }
    const { answer, refused } = await sendItems(link, [{ method: 'UPDATE', data }])
    const meta_errors = [...refused.values()]
    return {
      ok: refused.size === 0,
      retailer_id: data.id,
      meta_response: answer,
      meta_errors,
      detail: meta_errors[0],
    }
  })

  app.get(`${META_PATH}/test/graph`, async (request, reply) => {
    const link = await social.requireLink(request, 'platformOwner')
    const { path, fields, limit } = graphQuery.parse(request.query)
    // What lies under the Page is read with the Page's token: for page_id 123 that is "123" and
    // "123/feed". Any other path uses the user's.
    const graph = path.split('/')[0] === link.page_id ? link.asPage : link.asUser
    const answer = await graph.get(path, {
      ...(fields && { fields }),
      ...(limit && { limit: String(limit) }),
    })
    // Some lists hold tokens unasked, and so do the addresses of their further pages.
    const json = JSON.stringify(answer, (name, value) => {
      // Returning undefined leaves the whole property out of the JSON. The next line cuts the
      // token out of addresses, up to the next "&", and keeps their other parameters.
      if (!hasNoToken(name)) return undefined
      return typeof value === 'string' ? value.replace(/access_token=[^&]*/gi, '') : value
    })
    // Already text, hence the explicit type. The last pass replaces the link's own tokens by
    // value, under whatever name they appear.
    return reply.type('application/json').send(withoutSecrets(json, Object.values(link.tokens)))
  })
}
