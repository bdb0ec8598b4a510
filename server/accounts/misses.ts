import { createHmac, randomBytes } from 'node:crypto'
import type { Queries } from '../database/database'

const lastTries = new Map<string, Promise<unknown>>()

/**
 * One try after the other. Each counts as a miss until it is known to be right, so that a whole shop that signs in at
 * the same moment would lock itself out.
 */
export async function tryInTurn<Result>(name: string, guess: () => Promise<Result>): Promise<Result> {
  const own = (lastTries.get(name) ?? Promise.resolve()).then(guess, guess)
  lastTries.set(name, own)
  try {
    return await own
  } finally {
    if (lastTries.get(name) === own) lastTries.delete(name)
  }
}

const digestKey = randomBytes(32)
const knownMisses = new Set<string>()
const digestOf = (guess: string[]) =>
  createHmac('sha256', digestKey).update(JSON.stringify(guess)).digest('base64')

/** After a change of the password, the former one is typed at every till of a shared account: that is one miss. */
export const isKnownMiss = (...guess: [secret: string, guesser: string, guessed: string]) =>
  knownMisses.has(digestOf(guess))

/** For the ten minutes that misses count. */
export function rememberMiss(...guess: Parameters<typeof isKnownMiss>): void {
  const digest = digestOf(guess)
  knownMisses.add(digest)
  setTimeout(() => knownMisses.delete(digest), 10 * 60_000).unref()
}

/**
 * Counts one more try of a network or session at a secret, before it is looked at, so that many at once gain nothing.
 * False: this guesser has had his tries, and waits until ten minutes after the first. A known miss counts nothing, but is
 * refused as all others are: what others have mistyped is nobody's business.
 */
export async function mayGuess(
  queries: Queries,
  secret: string,
  guesser: string,
  mostTries: number,
  isKnown = false,
): Promise<boolean> {
  const [row] = await queries.query<{ misses: number }>(
    `insert into misses as old (secret, guesser) values ($1, $2)
     on conflict (secret, guesser) do update set
       misses = case when old.first_miss_at < now() - interval '10 minutes' then 1 else old.misses + $3 end,
       first_miss_at = case when old.first_miss_at < now() - interval '10 minutes' then now() else old.first_miss_at end
     returning misses`,
    [secret, guesser, isKnown ? 0 : 1],
  )
  return !row || row.misses <= mostTries
}

/** Somebody may have left millions. */
const MOST_OLD = 100

/** He knew it. What is left of others is tidied up by the way. */
export async function forgetMisses(queries: Queries, secret: string, guesser: string): Promise<void> {
  await queries.query(
    `with own as (
       select secret, guesser from misses where secret = $1 and guesser = $2 for update skip locked
     ), old as (
       select secret, guesser from misses where first_miss_at < now() - interval '1 day'
        order by first_miss_at limit $3 for update skip locked
     ) delete from misses where (secret, guesser) in (select * from own union all select * from old)`,
    [secret, guesser, MOST_OLD],
  )
}
