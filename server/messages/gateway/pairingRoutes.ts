/*
 * Pairs a phone with a branch by a short code that works once. A manager asks for the code, and
 * its digest waits in `sms_pairings` for ten minutes. The phone, which has no session yet, trades
 * the code for a long random token, and from then on that token opens its socket. The server keeps
 * digests of both, so the code and the token are readable only in the answers that hand them out.
 */
import { randomBytes, randomInt } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { GATEWAY_PATH } from '../../../common/messages/gateway'
import { digestOf } from '../../accounts/sessions'
import { isTaken } from '../../database/database'
import { limitAddresses } from '../../http/addressLimit'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { tellManagers } from '../../push/deeds'
import { askedBranch, managed } from './access'
import { type Branch, findPhone } from './queue'

/** None that is mistaken for another. */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const TRIES_PER_MINUTE = 10
const WRONG_NAME = 'Enter a phone name of 1 to 100 characters.'
const IS_PAIRED = 'This branch has a phone already. Disconnect it first.'

const nameForm = z.object({ name: z.string(WRONG_NAME).trim().min(1, WRONG_NAME).max(100, WRONG_NAME) })
const redeemForm = z.object({ code: z.string(), sim: z.string().max(100).default('') })

export function pairingRoutes(app: FastifyInstance, ground: Ground): void {
  const { database } = ground
  const mayTry = limitAddresses(app, TRIES_PER_MINUTE)

  app.post(`${GATEWAY_PATH}/pairings`, async request => {
    const branch = await askedBranch(database, request, 'manager')
    const { name } = nameForm.parse(request.body)
    if (await findPhone(database, branch)) throw new Refusal(409, IS_PAIRED)
    // `randomInt` excludes its upper bound, so with 32 letters the index runs from 0 to 31. Eight
    // draws give 32^8 codes, about 1.1 million million.
    const code = Array.from({ length: 8 }, () => LETTERS[randomInt(LETTERS.length)]).join('')
    // Asking again replaces the branch's earlier code, so the newest one is what counts. The same
    // statement clears expired codes of all branches, which nothing else here does.
    const [pairing] = await database.query(
      `with former as (delete from sms_pairings where (business_id = $1 and branch_id = $2) or expires_at < now())
       insert into sms_pairings (business_id, branch_id, name, code_digest, expires_at)
       values ($1, $2, $3, $4, now() + interval '10 minutes') returning id, expires_at`,
      [branch.business_id, branch.branch_id, name, digestOf(code)],
    )
    return { ...pairing, code }
  })

  app.post(`${GATEWAY_PATH}/pairings/:id/cancel`, async request => {
    const { id } = await managed(database, request, 'code')
    await database.query('delete from sms_pairings where id = $1', [id])
    return { success: true }
  })

  app.post(`${GATEWAY_PATH}/pairings/redeem`, { config: { public: true } }, async request => {
    if (!mayTry(request)) throw new Refusal(429, 'Too many codes were tried. Please wait a minute.')
    const { code, sim } = redeemForm.parse(request.body)
    const token = randomBytes(32).toString('base64url')
    // A typed "abcd 2345" is digested as "ABCD2345", the form in which it was made. With a wrong
    // or expired code `used` is empty, so nothing is inserted and `phone` stays undefined.
    const [phone] = await database
      .query<Branch & { name: string }>(
        `with used as (delete from sms_pairings where code_digest = $1 and expires_at > now() returning *)
         insert into sms_phones (business_id, branch_id, name, sim, token_digest)
         select business_id, branch_id, name, $2, $3 from used returning name, business_id`,
        [digestOf(code.replace(/\s/g, '').toUpperCase()), sim, digestOf(token)],
      )
      .catch(error => {
        // A phone may have been paired after the code was made, so the insert has the last word.
        // When it fails, the deletion in the same statement is undone too and the code stays
        // usable until it expires.
        throw isTaken(error) ? new Refusal(409, IS_PAIRED) : error
      })
    if (!phone) throw new Refusal(404, 'This code is wrong or has expired. Create a new code.')
    const body = `${phone.name} · gets the bills that it is to send, until it is disconnected`
    tellManagers(ground, phone.business_id, { title: 'SMS phone connected', body, url: '?page=settings' })
    return { token, name: phone.name }
  })
}
