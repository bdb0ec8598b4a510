/*
 * Lets a signed-in person answer an AI app's request for access, and give it a photo through a
 * link. Requests and links are both found by the digest of the secret that the caller presents,
 * and both stop working once used or expired. Allowing a request replaces it with a grant, tied to
 * a new session of the person, and sends the browser back to the app with a code. An upload uses
 * up its link together with the storing of the photo.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import {
  APPROVAL_PATH,
  INVALID_LINK,
  INVALID_REQUEST,
  MCP_PHOTO_MAX_BYTES,
  type McpApprovalRequest,
  type McpPhotoUpload,
  PHOTO_PATH,
  permitted,
} from '../../common/aiApps/consent'
import { firstText } from '../../common/text/cleanText'
import { requireSession } from '../accounts/gate'
import { requireMember, requireRight } from '../accounts/rights'
import { digestOf, openSession, type Session } from '../accounts/sessions'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { tellManagers } from '../push/deeds'
import { describePlace, mayAllow, newSecret, type Place } from './grants'
import { storePhoto } from './tools/photos'
import { requireProduct, writeAt } from './tools/workplace'

const requestForm = z.object({ request_id: z.string().catch('') })
/**
 * A tick left out counts as not given, so an app gets no more than was stated.
 */
const tick = z.boolean().default(false)
/**
 * The three ids repeat what the page showed, so the server can tell whether the person decided
 * about the place he saw.
 */
const decisionForm = z.object({
  allow: z.boolean(),
  user_id: z.number(),
  business_id: z.number(),
  branch_id: z.number(),
  allow_analysis: tick,
  allow_multi_analysis: tick,
  allow_multi_manage: tick,
})

interface Waiting {
  digest: Buffer
  client_id: string
  name: string
  redirect_uri: string
  state: string | null
  code_challenge: string
}

/**
 * The row is locked because two answers to one request may arrive together. Inside the decision's
 * transaction the second has to wait until the first has ended.
 */
async function requireWaiting(queries: Queries, fields: unknown): Promise<Waiting> {
  const [waiting] = await queries.query<Waiting>(
    `select request.*, name from ai_requests request join ai_clients client on client.id = client_id
      where digest = $1 and expires_at > now() for update of request`,
    [digestOf(requestForm.parse(fields).request_id)],
  )
  if (!waiting) throw new Refusal(404, INVALID_REQUEST)
  return waiting
}

/**
 * Serves the page and the decision alike. The decision thus works from the session and role as
 * they are now, not from what the page was once told.
 */
async function describeRequest(
  queries: Queries,
  session: Session,
  waiting: Waiting,
): Promise<McpApprovalRequest> {
  const { businessId: business_id, branchId: branch_id } = session
  // A grant is bound to one business and one branch, so a session lacking either has nothing to
  // offer.
  if (!business_id || !branch_id)
    throw new Refusal(409, 'Set up your business and its branch before you connect an AI app.')
  const { business_name, branch_name } = await describePlace(queries, { business_id, branch_id })
  return {
    client_name: waiting.name,
    callback_host: new URL(waiting.redirect_uri).host,
    user_id: session.person.id,
    business_id,
    branch_id,
    business_name,
    branch_name,
    is_super_admin: session.isPlatformOwner,
    ...mayAllow(await requireMember(queries, session, business_id, branch_id), session),
  }
}

/** What a signed-in person does for an AI application: allow it, and give it a photo. */
export async function aiAppConsentRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  // Fastify has no parser for images of its own and would answer 415 before the handler ran. This
  // one passes the bytes on unread.
  app.addContentTypeParser(/^image\//, { parseAs: 'buffer' }, (_request, body, done) => done(null, body))

  app.get(APPROVAL_PATH, async request =>
    describeRequest(database, requireSession(request), await requireWaiting(database, request.query)),
  )

  app.post(APPROVAL_PATH, async request => {
    const session = requireSession(request)
    // Deleting the request, opening the session and storing the grant stand or fall together.
    const { app, redirect_to } = await database.transaction(async tx => {
      const waiting = await requireWaiting(tx, request.body)
      const decision = decisionForm.parse(request.body)
      const asked = await describeRequest(tx, session, waiting)
      const { user_id, business_id, branch_id } = asked
      if (
        decision.user_id !== user_id ||
        decision.business_id !== business_id ||
        decision.branch_id !== branch_id
      )
        throw new Refusal(
          409,
          'The user or the branch changed. Reload this page and check the request again.',
        )
      // Done for a refusal too, so a request takes a single answer. The 409 above is thrown
      // earlier and leaves it waiting, which is why reloading the page helps.
      await tx.query('delete from ai_requests where digest = $1', [waiting.digest])

      const back = new URL(waiting.redirect_uri)
      // Null means the app sent no state, and then none is added.
      if (waiting.state !== null) back.searchParams.set('state', waiting.state)
      const code = newSecret()
      if (decision.allow) {
        // The grant gets a session of its own and keeps only its digest. When that session ends,
        // findGrant no longer finds the grant.
        const token = await openSession(tx, user_id, { businessId: business_id, branchId: branch_id })
        await tx.query(
          `insert into ai_grants (business_id, branch_id, session_digest, permissions, code_digest, client_id,
                                  redirect_uri, code_challenge) values ($1, $2, $3, $4, $5, $6, $7, $8)`,
          [
            ...[business_id, branch_id, digestOf(token), permitted(decision, asked), digestOf(code)],
            ...[waiting.client_id, waiting.redirect_uri, waiting.code_challenge],
          ],
        )
        // The app receives the code itself, while the grant holds its digest, to be matched when
        // the code is exchanged.
        back.searchParams.set('code', code)
      } else back.searchParams.set('error', 'access_denied')
      // On a refusal app is false, and nobody is told.
      return { app: decision.allow && { business_id, name: waiting.name }, redirect_to: back.href }
    })
    // Told only after the transaction has succeeded, so no message speaks of a grant that was
    // rolled back.
    if (app) {
      const by = firstText(session.person.full_name, session.person.username)
      const body = `${app.name} · by ${by} · a new password of ${by} ends it`
      tellManagers(ground, app.business_id, { title: 'AI app connected', body, url: '?page=staff' })
    }
    return { redirect_to }
  })

  // A link works for the person it was made for. Anyone else gets the same 404 as for an unknown
  // or expired one, and the right to edit is checked at each use, since it may have been lost
  // meanwhile.
  async function requireLink(session: Session, params: unknown) {
    const [link] = await database.query<Place & { digest: Buffer; product_id: number }>(
      'select * from ai_photo_links where digest = $1 and person_id = $2 and expires_at > now()',
      [digestOf(z.object({ token: z.string() }).parse(params).token), session.person.id],
    )
    if (!link) throw new Refusal(404, INVALID_LINK)
    const member = await requireMember(database, session, link.business_id, link.branch_id)
    requireRight(member, 'products', 'edit')
    const place = { business_id: link.business_id, branch_id: link.branch_id }
    return { link, at: { ...ground, place, member, personId: session.person.id } }
  }

  // Looking at the link does not use it up.
  app.get(`${PHOTO_PATH}/:token`, async (request): Promise<McpPhotoUpload> => {
    const { link, at } = await requireLink(requireSession(request), request.params)
    const { business_name, branch_name } = await describePlace(database, link)
    const product = await requireProduct(database, link, link.product_id)
    const [product_name, item_code] = [String(product.product_name), String(product.item_code)]
    return { user_id: at.personId, product_name, item_code, business_name, branch_name }
  })

  app.post(`${PHOTO_PATH}/:token`, { bodyLimit: MCP_PHOTO_MAX_BYTES }, async request => {
    const session = requireSession(request)
    const { link, at } = await requireLink(session, request.params)
    return writeAt(at, async writer => {
      // Two uploads may both have passed requireLink. The delete decides between them: whoever
      // gets no row back is refused. If storePhoto rejects the picture, the link stays good for
      // another try.
      const used = await writer.records.query('delete from ai_photo_links where digest = $1 returning 1', [
        link.digest,
      ])
      if (used.length === 0) throw new Refusal(404, INVALID_LINK)
      return storePhoto(writer, session.person, link.product_id, request.body)
    })
  })
}
