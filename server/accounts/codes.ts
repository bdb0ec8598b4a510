import { randomInt } from 'node:crypto'
import type { Queries } from '../database/database'
import { networkOf } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { forgetMisses, mayGuess } from './misses'
import { hashSecret, matchesSecret } from './passwords'

/** A code for one purpose opens nothing else. */
export type CodePurpose = 'register' | 'password-reset'

const MAX_TRIES = 5
/** From all networks together. A code has a million forms. */
const MAX_TRIES_OF_ALL = 50
const MAX_SENDS_A_DAY = 10

/** Sends a new code, which replaces the one before. It is valid for ten minutes. */
export async function sendCode(ground: Ground, purpose: CodePurpose, phone: string): Promise<void> {
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const [stored] = await ground.database.query(
    `insert into codes as old (purpose, phone, hash) values ($1, $2, $3)
     on conflict (purpose, phone) do update set
       hash = excluded.hash, tries = 0, sent_at = now(), used_at = null,
       sends = case when old.first_send_at < now() - interval '1 day' then 1 else old.sends + 1 end,
       first_send_at = case when old.first_send_at < now() - interval '1 day' then now() else old.first_send_at end
     where old.sent_at <= now() - interval '60 seconds'
       and (old.sends < $4 or old.first_send_at < now() - interval '1 day')
     returning phone`,
    [purpose, phone, await hashSecret(code), MAX_SENDS_A_DAY],
  )
  if (!stored) throw new Refusal(429, await whyNotYet(ground.database, purpose, phone))

  try {
    await ground.sendSms(phone, `${code} is your Tavro code. It expires in 10 minutes.`)
  } catch (error) {
    console.error('A text message was not sent:', error)
    // Nobody waits a minute for a code that never left.
    await ground.database.query(`update codes set sent_at = 'epoch' where purpose = $1 and phone = $2`, [
      purpose,
      phone,
    ])
    throw new Refusal(503, 'The code could not be sent. Please try again in a minute.')
  }
}

async function whyNotYet(queries: Queries, purpose: CodePurpose, phone: string): Promise<string> {
  const [code] = await queries.query<{ wait: number }>(
    `select ceil(60 - extract(epoch from now() - sent_at)) as wait from codes where purpose = $1 and phone = $2`,
    [purpose, phone],
  )
  const wait = code?.wait ?? 0
  return wait > 0
    ? `Please wait ${wait} seconds before you ask for another code.`
    : 'This number has received too many codes today. Please try again tomorrow.'
}

/** Refuses a code that is wrong or no longer good. It stays unused, so that what follows may fail and be repeated. */
export async function checkCode(
  queries: Queries,
  purpose: CodePurpose,
  phone: string,
  code: string,
  ip: string,
): Promise<void> {
  // Counted before it is looked at, so that many tries at once gain nothing.
  const [sent] = await queries.query<{ hash: string; tries: number; is_used: boolean; is_old: boolean }>(
    `update codes set tries = tries + 1 where purpose = $1 and phone = $2
     returning hash, tries, used_at is not null as is_used, sent_at < now() - interval '10 minutes' as is_old`,
    [purpose, phone],
  )
  if (!sent) throw new Refusal(400, 'Please ask for a code first.')
  if (sent.is_used) throw new Refusal(400, USED)
  if (sent.is_old) throw new Refusal(400, 'This code has expired. Please ask for another one.')
  const network = networkOf(ip)
  // A new code begins anew.
  const isOpen = await mayGuess(queries, sent.hash, network, MAX_TRIES)
  if (!isOpen || sent.tries > MAX_TRIES_OF_ALL)
    throw new Refusal(429, 'Too many wrong codes. Please ask for another one.')
  if (!(await matchesSecret(code, sent.hash)))
    throw new Refusal(400, 'This code is not right. Please look at the message again.')
  await queries.query('update codes set tries = tries - 1 where purpose = $1 and phone = $2', [
    purpose,
    phone,
  ])
  await forgetMisses(queries, sent.hash, network)
}

const USED =
  'This code was already used. Sign in if your account was created; otherwise ask for another code.'

/** Uses the checked code up, in the transaction of what it allows: of two requests with one code one succeeds. */
export async function useCode(tx: Queries, purpose: CodePurpose, phone: string): Promise<void> {
  const [used] = await tx.query(
    'update codes set used_at = now() where purpose = $1 and phone = $2 and used_at is null returning phone',
    [purpose, phone],
  )
  if (!used) throw new Refusal(400, USED)
}
