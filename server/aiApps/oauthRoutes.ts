/*
 * Lets an AI application connect to a shop by the OAuth code flow with PKCE. An app finds the
 * endpoints through the well-known paths, registers its return addresses, and is sent by
 * `authorize` to an approval page with a fresh secret. Later it trades a code, and after that its
 * refresh tokens, for new tokens at the token endpoint. Request ids, codes and tokens go into the
 * database statements as digests. The hooks, the form parser and the error handler are shared by
 * the routes and are set up ahead of them.
 */
import { randomUUID } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { ZodError, z } from 'zod'
import { AI_APPS_PATH } from '../../common/aiApps/consent'
import { digestOf } from '../accounts/sessions'
import type { Queries } from '../database/database'
import { limitPerMinute, lineOf } from '../http/addressLimit'
import { clean } from '../http/cleanJson'
import type { Ground } from '../http/ground'
import { originOf } from '../http/originOf'
import { Refusal } from '../http/refusal'
import { LIVING_SESSION, newSecret } from './grants'

export const MCP_PATH = `${AI_APPS_PATH}/mcp`
/**
 * The well-known prefix stands before the path of the resource, as the standard for protected
 * resource metadata asks. The 401 of the MCP route points here.
 */
export const RESOURCE_PATH = `/.well-known/oauth-protected-resource${MCP_PATH}`
const OAUTH = `${AI_APPS_PATH}/oauth`
const ACCESS_SECONDS = 3600
const MAX_FORM_BYTES = 10_000
const SPOKEN = { grant_types: ['authorization_code', 'refresh_token'], response_types: ['code'] }

/** Applications tell refusals apart by the standard's words. */
class OAuthError extends Error {
  constructor(
    readonly error: string,
    description: string,
  ) {
    super(description)
  }
}

/**
 * Takes https, and plain http only to the same machine, as for a desktop app that listens on a
 * local port. Any port will do. A fragment or a user name in the address is refused, and text that
 * is no URL gives false instead of throwing.
 */
function isReturnAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname, hash, username } = new URL(address)
  // `URL` gives the protocol with its colon and an IPv6 host within brackets, so the values are
  // compared in that form.
  const isLoopback = protocol === 'http:' && ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
  return (protocol === 'https:' || isLoopback) && !hash && !username
}

const short = z.string().max(2000)
const clientForm = z.object({
  client_name: z.string().trim().min(1).max(100).default('An AI app'),
  redirect_uris: z.array(z.string().max(200)).min(1).max(10),
})
/**
 * A SHA-256 digest has 32 bytes, which base64url without padding writes in 43 characters, hence
 * the length of `code_challenge`. S256 is the only method taken, so an app that sends its verifier
 * in plain fails here.
 */
const authorizeForm = z.object({
  response_type: z.literal('code'),
  client_id: short,
  redirect_uri: short,
  code_challenge: z.string().regex(/^[\w-]{43}$/),
  code_challenge_method: z.literal('S256'),
  state: short.optional(),
})
const codeForm = z.object({
  grant_type: z.literal('authorization_code'),
  client_id: short,
  code: short,
  code_verifier: short,
  redirect_uri: short.optional(),
})
const refreshForm = z.object({
  grant_type: z.literal('refresh_token'),
  client_id: short,
  refresh_token: short,
})
/**
 * `grant_type` picks the form that the other fields are tested against; any other value fails as a
 * ZodError.
 */
const tokenForm = z.discriminatedUnion('grant_type', [codeForm, refreshForm])

/**
 * An app may leave `resource` out. If it names one, that must be the MCP endpoint under the origin
 * of this request, with one closing slash forgiven. Both `authorize` and `token` call this.
 */
function requireOwnResource(request: FastifyRequest, fields: unknown): void {
  const { resource } = z.object({ resource: short.optional() }).parse(fields)
  if (resource && resource.replace(/\/$/, '') !== originOf(request) + MCP_PATH)
    throw new OAuthError('invalid_target', 'This server gives tokens for its own endpoint only.')
}

type AskedGrant = { id: number } & Record<'client_id' | 'redirect_uri' | 'code_challenge', string>

/** A code serves for one try. One that comes again was copied, so what it has given ends. */
async function useCode(queries: Queries, form: z.infer<typeof codeForm>): Promise<number | undefined> {
  // One statement tests the code and spends it. Of two requests with the same code the second
  // waits for the row, then finds `code_expires_at` null and gets nothing back. The digest stays
  // in the row, so that a code which comes again can still be traced to its grant.
  const [grant] = await queries.query<AskedGrant>(
    `update ai_grants set code_expires_at = null where code_digest = $1 and code_expires_at > now()
     returning id, client_id, redirect_uri, code_challenge`,
    [digestOf(form.code)],
  )
  // Without a row the first comparison is already false, so the lines after it read a grant that
  // exists. The return address is compared only if the app sends it. The digest of the verifier
  // must equal the challenge stored at the beginning, which proves that the same app is asking.
  const isRight =
    grant?.client_id === form.client_id &&
    grant.redirect_uri === (form.redirect_uri ?? grant.redirect_uri) &&
    grant.code_challenge === digestOf(form.code_verifier).toString('base64url')
  if (isRight) return grant.id
  // Reached by a spent or expired code and by a wrong client, address or verifier alike. The whole
  // grant goes, and new tokens can only be inserted from a grant that exists. A code nobody was
  // given matches no row.
  await queries.query('delete from ai_grants where code_digest = $1', [digestOf(form.code)])
  return undefined
}

/** For another minute: requests that run side by side all renew their access when it expires. */
async function useRefreshToken(
  queries: Queries,
  { refresh_token, client_id }: z.infer<typeof refreshForm>,
): Promise<number | undefined> {
  // `least` can only shorten the life of the token: one with 90 days left drops to a minute, one
  // with 20 seconds left keeps its 20. The client is compared through the grant, so a token sent
  // under another `client_id` matches no row and is left as it was.
  const [grant] = await queries.query<{ id: number }>(
    `update ai_tokens set refresh_expires_at = least(refresh_expires_at, now() + interval '1 minute')
       from ai_grants given
      where refresh_digest = $1 and refresh_expires_at > now() and given.id = grant_id and client_id = $2
      returning given.id`,
    [digestOf(refresh_token), client_id],
  )
  return grant?.id
}

/** Of one app: far more than it renews side by side. */
const MOST_TOKENS = 50

/** The authorisation server for AI applications. The person's decision is taken in `consentRoutes`. */
export async function aiAppOAuthRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // One allowance of 60 a minute, counted by `lineOf(ip)`, which `register` and `authorize` draw
  // on together.
  const mayBegin = limitPerMinute(app, 60)
  function limit({ ip }: FastifyRequest): void {
    // What they register is kept for a day.
    if (!mayBegin(lineOf(ip)))
      throw new Refusal(429, 'Too many connections were begun. Please wait a minute.')
  }
  // All tills wait while a form is taken apart.
  app.addHook('onRoute', route => {
    // Fastify runs this hook for routes added after it, so it must stay above them.
    route.bodyLimit = MAX_FORM_BYTES
  })
  // Token requests come url-encoded, which Fastify does not read by itself. Of a field that is
  // sent twice the last value counts.
  app.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    (_request, body, done) => done(null, clean(Object.fromEntries(new URLSearchParams(String(body))))),
  )
  // Set when the request arrives, so that refusals carry the header as well as the answers that
  // hold tokens.
  app.addHook('onRequest', async (_request, reply) => {
    reply.header('cache-control', 'no-store')
  })
  app.setErrorHandler((fault, _request, reply) => {
    if (fault instanceof OAuthError)
      return reply.code(400).send({ error: fault.error, error_description: fault.message })
    // Other faults, such as the 429 from `limit`, are thrown on to the error handler of the
    // surrounding context.
    if (!(fault instanceof ZodError)) throw fault
    // Only the first field that failed is named: a code form without its verifier gives `Please
    // check "code_verifier".`
    const error_description = `Please check "${fault.issues[0]?.path.join('.')}".`
    return reply.code(400).send({ error: 'invalid_request', error_description })
  })

  // The same answer is given with and without the path of the endpoint, because clients may ask at
  // either place.
  for (const path of [RESOURCE_PATH, '/.well-known/oauth-protected-resource'])
    app.get(path, async request => ({
      resource: originOf(request) + MCP_PATH,
      authorization_servers: [originOf(request)],
    }))

  app.get('/.well-known/oauth-authorization-server', async request => ({
    issuer: originOf(request),
    authorization_endpoint: `${originOf(request)}${OAUTH}/authorize`,
    token_endpoint: `${originOf(request)}${OAUTH}/token`,
    registration_endpoint: `${originOf(request)}${OAUTH}/register`,
    response_types_supported: SPOKEN.response_types,
    grant_types_supported: SPOKEN.grant_types,
    code_challenge_methods_supported: ['S256'],
    token_endpoint_auth_methods_supported: ['none'],
  }))

  app.post(`${OAUTH}/register`, async (request, reply) => {
    limit(request)
    const client = clientForm.parse(request.body)
    if (!client.redirect_uris.every(isReturnAddress))
      throw new OAuthError('invalid_redirect_uri', 'A return address must be https, or on the same machine.')
    const client_id = randomUUID()
    // Clearing and inserting are one statement. A client goes only when it is older than a day and
    // has neither a grant nor an open request, so an app that somebody has connected is kept. At
    // most 100 go at a time, which bounds the wait.
    await database.query(
      // Some at a time: whoever registers the next one waits for it.
      `with unused as (delete from ai_clients where id in (
         select id from ai_clients app where created_at < now() - interval '1 day'
            and not exists (select from ai_grants where client_id = app.id)
            and not exists (select from ai_requests where client_id = app.id) limit 100))
       insert into ai_clients (id, name, redirect_uris) values ($1, $2, $3)`,
      [client_id, client.client_name, client.redirect_uris],
    )
    return reply.code(201).send({ client_id, ...client, ...SPOKEN, token_endpoint_auth_method: 'none' })
  })

  app.get(`${OAUTH}/authorize`, async (request, reply) => {
    limit(request)
    const form = authorizeForm.parse(request.query)
    requireOwnResource(request, request.query)
    // This secret travels in the redirect to the approval page; the table gets its digest only.
    const id = newSecret()
    // The row is selected from `ai_clients`, so it comes into being only if the client exists and
    // has registered exactly this return address. No row made is the sign for the refusal below.
    const made = await database.query(
      `with expired as (delete from ai_requests where digest in (
         select digest from ai_requests where expires_at < now() limit 100))
       insert into ai_requests (digest, client_id, redirect_uri, state, code_challenge)
       select $1, id, $3, $4, $5 from ai_clients where id = $2 and $3 = any(redirect_uris) returning client_id`,
      [digestOf(id), form.client_id, form.redirect_uri, form.state, form.code_challenge],
    )
    // Told to the caller directly and not by a redirect, since the return address has just failed
    // its test.
    if (made.length === 0)
      throw new OAuthError('invalid_request', 'This app has not registered this return address.')
    return reply.redirect(`/connect/approve?mcp_approval=${id}`)
  })

  app.post(`${OAUTH}/token`, async request => {
    const form = tokenForm.parse(request.body)
    requireOwnResource(request, request.body)
    const refused = new OAuthError(
      'invalid_grant',
      'This is wrong, used or expired. Start the connection again.',
    )
    const grantId =
      form.grant_type === 'authorization_code'
        ? await useCode(database, form)
        : await useRefreshToken(database, form)
    if (!grantId) throw refused
    const [access_token, refresh_token] = [newSecret(), newSecret()]
    // The new tokens are selected from the grant joined with its session, so a session that fails
    // `LIVING_SESSION` gives no row, and the app is refused even with a good code or refresh
    // token. The same statement clears tokens of this grant whose access and refresh have both run
    // out, and those past the 50 with the latest access expiry. It does not see the row being
    // inserted, so 51 can remain.
    const given = await database.query(
      `with expired as (delete from ai_tokens
                         where grant_id = $1 and (greatest(access_expires_at, refresh_expires_at) < now()
                           or access_digest in (select access_digest from ai_tokens where grant_id = $1
                                                 order by access_expires_at desc offset ${MOST_TOKENS})))
       insert into ai_tokens (grant_id, access_digest, access_expires_at, refresh_digest, refresh_expires_at)
       select given.id, $2, now() + make_interval(secs => $4), $3, now() + interval '90 days'
         from ai_grants given
         join sessions session on session.token_digest = session_digest and ${LIVING_SESSION}
        where given.id = $1 returning grant_id`,
      [grantId, digestOf(access_token), digestOf(refresh_token), ACCESS_SECONDS],
    )
    if (given.length === 0) throw refused
    return { access_token, refresh_token, token_type: 'Bearer', expires_in: ACCESS_SECONDS }
  })
}
