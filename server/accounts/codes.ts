import { randomInt } from 'node:crypto'
import type { Queries } from '../database/database'
import { lineOf } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { forgetMisses, mayGuess } from './misses'
import { hashSecret, matchesSecret, type Stranger } from './passwords'

/** A code for one purpose opens nothing else. */
export type CodePurpose = 'register' | 'password-reset'

const MAX_TRIES = 5
/** From all networks together. A code has a million forms. */
const MAX_TRIES_OF_ALL = 50
const MAX_SENDS_A_DAY = 10
/** Asked for by all networks together, so that nobody uses up the codes of another person's number. */
const MAX_SENDS_OF_ALL = 30
/** To all numbers together, where each costs money. Thousands of phones may share the address of their carrier. */
const MAX_PAID_SENDS_A_DAY = 200

/** Sends a new code, which is valid for ten minutes beside those that were sent before. */
export async function sendCode(
  ground: Ground,
  purpose: CodePurpose,
  phone: string,
  from: Stranger,
): Promise<void> {
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const hash = await hashSecret(code, from)
  const line = lineOf(from.ip)
  if (ground.config.smsGateway) await requireFewPaidSends(ground.database, line)
  await ground.database.transaction(async tx => {
    await tx.query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [`code ${purpose} ${phone}`])
    await requireFewSends(tx, purpose, phone, line)
    await tx.query('insert into codes (purpose, phone, network, hash) values ($1, $2, $3, $4)', [
      purpose,
      phone,
      line,
      hash,
    ])
  })

  try {
    await ground.sendSms(phone, `${code} is your Tavro code. It expires in 10 minutes.`)
  } catch (error) {
    console.error('A text message was not sent:', error)
    // Nobody waits a minute for a code that never left.
    await ground.database.query('delete from codes where hash = $1', [hash])
    throw new Refusal(503, 'The code could not be sent. Please try again in a minute.')
  }
}

async function requireFewPaidSends(queries: Queries, network: string) {
  const [sent] = await queries.query<{ total: number }>(
    `select count(*) as total from codes where network = $1 and sent_at > now() - interval '1 day'`,
    [network],
  )
  if (sent && sent.total >= MAX_PAID_SENDS_A_DAY)
    throw new Refusal(
      429,
      'Your network has asked for too many codes today. Please use another one, or wait.',
    )
}

async function requireFewSends(tx: Queries, purpose: CodePurpose, phone: string, network: string) {
  await tx.query(
    `delete from codes where purpose = $1 and phone = $2 and sent_at < now() - interval '1 day'`,
    [purpose, phone],
  )
  const [sent] = await tx.query<{ wait: number | null; own: number; total: number }>(
    `select ceil(60 - extract(epoch from now() - max(sent_at))) as wait,
            count(*) filter (where network = $3) as own, count(*) as total
       from codes where purpose = $1 and phone = $2`,
    [purpose, phone, network],
  )
  if (!sent) return
  if (sent.wait && sent.wait > 0)
    throw new Refusal(429, `Please wait ${sent.wait} seconds before you ask for another code.`)
  if (sent.own >= MAX_SENDS_A_DAY || sent.total >= MAX_SENDS_OF_ALL)
    throw new Refusal(429, 'This number has received too many codes today. Please try again tomorrow.')
}

/**
 * Refuses a code that is wrong or no longer good. It stays unused, so that what follows may fail and be repeated. Gives
 * what `useCode` asks for.
 */
export async function checkCode(
  queries: Queries,
  purpose: CodePurpose,
  phone: string,
  code: string,
  ip: string,
): Promise<string> {
  const sent = await queries.query<{ hash: string; is_used: boolean; is_old: boolean }>(
    `select hash, used_at is not null as is_used, sent_at < now() - interval '10 minutes' as is_old
       from codes where purpose = $1 and phone = $2 order by sent_at desc`,
    [purpose, phone],
  )
  if (sent.length === 0) throw new Refusal(400, 'Please ask for a code first.')
  const good = sent.filter(({ is_old }) => !is_old)
  if (good.length === 0) throw new Refusal(400, 'This code has expired. Please ask for another one.')

  const network = lineOf(ip)
  let hasTried = false
  for (const { hash, is_used } of good) {
    const isOpen = await mayGuess(queries, hash, network, MAX_TRIES)
    if (!isOpen || !(await mayGuess(queries, hash, 'all', MAX_TRIES_OF_ALL))) continue
    hasTried = true
    if (!(await matchesSecret(code, hash))) continue
    if (is_used) throw new Refusal(400, USED)
    for (const guesser of [network, 'all']) await forgetMisses(queries, hash, guesser)
    return hash
  }
  throw hasTried
    ? new Refusal(400, 'This code is not right. Please look at the message again.')
    : new Refusal(429, 'Too many wrong codes. Please ask for another one.')
}

const USED =
  'This code was already used. Sign in if your account was created; otherwise ask for another code.'

/** Uses the checked code up and notes whose number it has proved, in the transaction of what it allows: of two requests with one code one succeeds. */
export async function useCode(tx: Queries, checked: string, personId: number): Promise<void> {
  const [used] = await tx.query<{ phone: string }>(
    'update codes set used_at = now() where hash = $1 and used_at is null returning phone',
    [checked],
  )
  if (!used) throw new Refusal(400, USED)
  await tx.query(
    `update people set proved_phone = $2, first_id =
       (select coalesce(first_id, id) from people where proved_phone = $2 order by id limit 1)
      where id = $1`,
    [personId, used.phone],
  )
}
