import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { presentAsker } from '../database/askers'
import type { Queries } from '../database/database'
import { lineOf } from '../http/addressLimit'
import { Refusal } from '../http/refusal'
import { fairTurns } from '../http/turns'
import { forgetMisses, isKnownMiss, mayGuess, rememberMiss, tryInTurn } from './misses'
import code from './secretThread?thread'

const MAX_MISSES = 10
const MAX_MISSES_OF_ALL = 200
/** A hash of nothing, so that a name nobody has takes as long to refuse as a wrong password. */
export const NOBODY = '$2b$10$YAGdaUGnyYdEbP68nS0JiuIGHfMhwpuA/7xSezOMPzm0v3qk517Oi'

/** His connection may end while he waits. */
export interface Stranger {
  ip: string
  socket?: { destroyed: boolean }
}
type Asker = 'signed in' | Pick<Stranger, 'socket'>

let thread: Worker | undefined
const takeTurn = fairTurns(1)
/** One of them may wait for an account that is being changed. */
const takeTurnOfStrangers = fairTurns(2)

/** A hash is meant to take long. However many strangers ask for one, sales go on beside it. */
const askThread = <Answer>(secret: string, storedHash?: string): Promise<Answer> =>
  takeTurn(presentAsker(), async () => {
    thread ??= new Worker(code, { eval: true, execArgv: [] }).once('exit', () => {
      thread = undefined
    })
    thread.ref()
    thread.postMessage([secret, storedHash])
    const [answer] = await once(thread, 'message').catch(async error => {
      // The next one needs a new thread.
      if (thread) await once(thread, 'exit')
      throw error
    })
    thread?.unref()
    return answer
  })

/** Strangers wait for each other, and whoever is signed in for two of them at most. */
const inTurnOf = <Answer>(asker: Asker, ask: () => Promise<Answer>) =>
  asker === 'signed in'
    ? ask()
    : takeTurnOfStrangers(presentAsker(), () => {
        if (asker.socket?.destroyed) throw new Refusal(499, 'Nobody waits for this any more.')
        return ask()
      })

export const hashSecret = (secret: string, asker: Asker = {}) =>
  inTurnOf(asker, () => askThread<string>(secret))

export const matchesSecret = (secret: string, storedHash: string, asker: Asker = {}) =>
  inTurnOf(asker, () => askThread<boolean>(secret, storedHash))

/**
 * Ends the wait that wrong passwords have brought, and all sessions but the one that asks: a new password is what people
 * choose when somebody else is in their account. He may also have connected it with Google when it had his own address.
 */
export async function setPassword(
  queries: Queries,
  personId: number,
  secretHash: string,
  askingSessionId: number | null = null,
): Promise<void> {
  await queries.query(
    `insert into passwords (person_id, hash) values ($1, $2)
     on conflict (person_id) do update set hash = excluded.hash, misses = 0`,
    [personId, secretHash],
  )
  await queries.query('delete from misses where secret = $1', [`password ${personId}`])
  await queries.query(
    'update people set google_uid = null where id = $1 and google_email is distinct from lower(email)',
    [personId],
  )
  await endSessions(queries, personId, askingSessionId)
}

/** From now on the person signs in another way. */
export async function removePassword(queries: Queries, personId: number): Promise<void> {
  await queries.query('delete from passwords where person_id = $1', [personId])
  await endSessions(queries, personId, null)
}

async function endSessions(queries: Queries, personId: number, keptId: number | null): Promise<void> {
  await queries.query(
    'update sessions set ended_at = now() where person_id = $1 and id is distinct from $2 and ended_at is null',
    [personId, keptId],
  )
}

/** Who tries a password: whoever sits behind an address, or at a device where its owner is signed in. */
export type Guesser = Stranger | 'signed in'

/**
 * Ten different wrong passwords in ten minutes close the account to further ones from that network until the ten minutes
 * are over; far more from many networks together close it to all who are not signed in. The sessions of the person count
 * together, since each can open others.
 */
export function isPasswordOf(
  queries: Queries,
  personId: number | undefined,
  password: string,
  from: Guesser,
): Promise<boolean> {
  const guesser = from === 'signed in' ? from : lineOf(from.ip)
  return tryInTurn(`password ${personId} ${guesser}`, async () => {
    const [known] = await queries.query<{ hash: string }>('select hash from passwords where person_id = $1', [
      personId ?? null,
    ])
    const hash = known?.hash ?? NOBODY
    const matches = await matchesSecret(password, hash, from)
    // Only now does it count: whoever has hung up before has guessed nothing.
    return personId !== undefined && countTry(queries, personId, { password, hash, matches }, guesser)
  })
}

/** Whether he has guessed right, and may still guess. */
async function countTry(
  queries: Queries,
  personId: number,
  guess: { password: string; hash: string; matches: boolean },
  guesser: string,
): Promise<boolean> {
  const secret = `password ${personId}`
  const isKnown = isKnownMiss(secret, guesser, guess.password)
  if (!(await mayGuess(queries, secret, guesser, MAX_MISSES, isKnown))) throw tooMany()

  const [stored] = await queries.query<{ hash: string; misses: number }>(
    `update passwords set
       misses = case when first_miss_at < now() - interval '10 minutes' then 1 else misses + $2 end,
       first_miss_at = case when first_miss_at < now() - interval '10 minutes' or misses = 0 then now() else first_miss_at end
     where person_id = $1 returning hash, misses`,
    [personId, isKnown ? 0 : 1],
  )
  if (stored && stored.misses > MAX_MISSES_OF_ALL && guesser !== 'signed in') throw tooMany()

  // It may have been changed meanwhile.
  if (!guess.matches || stored?.hash !== guess.hash) {
    if (!isKnown) rememberMiss(secret, guesser, guess.password)
    return false
  }
  await queries.query('update passwords set misses = 0 where person_id = $1', [personId])
  await forgetMisses(queries, secret, guesser)
  return true
}

const tooMany = () => new Refusal(429, 'Too many wrong passwords. Please wait ten minutes and try again.')
