/*
 * Leads a manager through the Facebook sign-in, in steps tied together by rows in social_sign_ins.
 * The start stores a row and sends its key along as the state; the callback uses that row up,
 * trades the code for a token, and stores a second row with the sealed reach. The browser then
 * shows the key of that second row to list the accounts and to choose among them. Keys are stored
 * as digests, so the table alone does not reveal a usable one.
 */
import { randomBytes } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { META_PATH } from '../../common/social/answers'
import { digestOf } from '../accounts/sessions'
import { Refusal } from '../http/refusal'
import { assetChoice, linkAssets, type Reach, readReach } from './assets'
import { metaGraph, reasonOf, withoutSecrets } from './graph'
import type { Social } from './social'

/**
 * The same path serves as route and as redirect_uri in both the start and the token exchange;
 * OAuth refuses a code when the two addresses differ.
 */
const CALLBACK = `${META_PATH}/oauth/callback`
const EXPIRED = 'This sign-in is no longer valid. Please sign in with Facebook again.'
/** Always all of them: a sign-in with fewer would take WhatsApp away from a shop that has it. */
const SCOPES = [
  ...['pages_show_list', 'pages_read_engagement', 'pages_manage_posts', 'business_management'],
  ...['instagram_basic', 'instagram_content_publish', 'catalog_management'],
  ...['whatsapp_business_management', 'whatsapp_business_messaging'],
]

/**
 * A missing or repeated parameter becomes an empty text instead of an error, so the callback can
 * still send the browser back with a reason.
 */
const text = z.string().catch('')
const callbackQuery = z.object({ state: text, code: text, error_description: text })
const assetsQuery = z.object({ assets: text })

interface SignIn {
  business_id: number
  person_id: number
  base_path: string
}

export function signInRoutes(app: FastifyInstance, social: Social): void {
  const { database } = social

  // Without a reach the row is a sign-in that has begun; with one it is finished and waits for the
  // choice of accounts. The queries below tell the two apart by whether reach is null. The key
  // itself is returned here and stored nowhere.
  async function remember({ business_id, person_id, base_path }: SignIn, reach?: Reach): Promise<string> {
    const key = randomBytes(32).toString('base64url')
    // This is mere tidying: the reads compare expires_at themselves, so an expired row that is
    // still there does not count.
    await database.query('delete from social_sign_ins where expires_at < now()')
    await database.query(
      'insert into social_sign_ins (key_hash, business_id, person_id, base_path, reach) values ($1, $2, $3, $4, $5)',
      [digestOf(key), business_id, person_id, base_path, reach && social.seal(reach, business_id)],
    )
    return key
  }

  app.get(`${META_PATH}/oauth/start`, async request => {
    const { businessId, personId } = await social.asker(request, 'manager')
    const { signInUrl, appId } = social.settings()
    // Never a host: the token that comes back must not be led anywhere else.
    const base_path =
      /^https?:\/\/[^/]+(\/(?:pos|test)\/)/.exec(request.headers.referer ?? '')?.[1] ?? '/app/'
    const query = new URLSearchParams({
      client_id: appId,
      redirect_uri: social.publicOriginOf(request) + CALLBACK,
      state: await remember({ business_id: businessId, person_id: personId, base_path }),
      response_type: 'code',
      scope: SCOPES.join(','),
    })
    return { authorize_url: `${signInUrl}?${query}` }
  })

  // Two exchanges follow each other: the code gives a short-lived token, and that token gives a
  // long-lived one. redirect_uri must be the address that the start sent.
  async function lastingToken(code: string, redirect_uri: string): Promise<string> {
    const settings = social.settings()
    const exchange = async (grant: Record<string, string>) => {
      const query = { client_id: settings.appId, client_secret: settings.appSecret, ...grant }
      const answer = await metaGraph(settings)
        .get<{ access_token?: string }>('oauth/access_token', query)
        .catch(error => {
          // The browser is told the reason, which may quote the token that was handed in.
          throw new Refusal(502, withoutSecrets(reasonOf(error), [grant.fb_exchange_token ?? '']))
        })
      // An answer without a token is a failure too, even if the call itself went well.
      if (!answer.access_token) throw new Refusal(502, 'Facebook did not finish the sign-in.')
      return answer.access_token
    }
    const fb_exchange_token = await exchange({ code, redirect_uri })
    return exchange({ grant_type: 'fb_exchange_token', fb_exchange_token })
  }

  /** Links nothing: only the person who began the sign-in can do that, with the token that this browser gets. */
  app.get(CALLBACK, { config: { public: true } }, async (request, reply) => {
    const { state, code, error_description } = callbackQuery.parse(request.query)
    // Deleting and reading in one statement lets a state serve once, even if two callbacks arrive
    // together. The test for a null reach keeps an assets key from being used as a state.
    const [begun] = await database.query<SignIn>(
      'delete from social_sign_ins where key_hash = $1 and reach is null and expires_at > now() returning *',
      [digestOf(state)],
    )
    // Success and failure both leave as a redirect, since a browser is waiting here and not the
    // app's own code. Without a row the page is unknown, and /app/ is used.
    const goBack = (query: Record<string, string>) =>
      reply.redirect(`${begun?.base_path ?? '/app/'}?${new URLSearchParams(query)}`)
    try {
      // Thrown inside the try, so that this refusal also becomes a redirect.
      if (!begun) throw new Refusal(400, EXPIRED)
      if (!code) throw new Refusal(400, error_description || 'The sign-in with Facebook was cancelled.')
      const reach = await readReach(
        social,
        await lastingToken(code, social.publicOriginOf(request) + CALLBACK),
      )
      // The new row keeps the person and business of the old one, under a fresh key.
      const assets = await remember(begun, reach)
      return goBack({ meta_oauth: 'ok', assets, business_id: String(begun.business_id) })
    } catch (error) {
      return goBack({ meta_oauth: 'error', detail: reasonOf(error) })
    }
  })

  // Key, business and person must all fit; a colleague with the right key gets the same 410 as
  // someone with a wrong one. The row is read and not deleted, so one key serves for listing the
  // accounts, for choosing, and for choosing again after a refusal.
  async function requireReach(request: FastifyRequest) {
    const { businessId, personId } = await social.asker(request, 'manager')
    social.settings()
    const [row] = await database.query<{ reach: string }>(
      `select reach from social_sign_ins
        where key_hash = $1 and business_id = $2 and person_id = $3 and reach is not null and expires_at > now()`,
      [digestOf(assetsQuery.parse(request.query).assets), businessId, personId],
    )
    if (!row) throw new Refusal(410, EXPIRED)
    return { businessId, reach: social.open<Reach>(row.reach, businessId) }
  }

  // The assets alone go to the browser; the rest of the reach stays on the server.
  app.get(`${META_PATH}/oauth/assets`, async request => (await requireReach(request)).reach.assets)

  app.post(`${META_PATH}/oauth/select-assets`, async request => {
    const { businessId, reach } = await requireReach(request)
    return linkAssets(social, businessId, reach, assetChoice.parse(request.body))
  })
}
