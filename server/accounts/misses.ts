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

/**
 * Counts one more try of a network or session at a secret, before it is looked at, so that many at once gain nothing.
 * False: this guesser has had his tries, and waits until ten minutes after the first.
 */
export async function mayGuess(
  queries: Queries,
  secret: string,
  guesser: string,
  mostTries: number,
): Promise<boolean> {
  const [row] = await queries.query<{ misses: number }>(
    `insert into misses as old (secret, guesser) values ($1, $2)
     on conflict (secret, guesser) do update set
       misses = case when old.first_miss_at < now() - interval '10 minutes' then 1 else old.misses + 1 end,
       first_miss_at = case when old.first_miss_at < now() - interval '10 minutes' then now() else old.first_miss_at end
     returning misses`,
    [secret, guesser],
  )
  return !row || row.misses <= mostTries
}

/** He knew it. What is left of others is tidied up by the way. */
export async function forgetMisses(queries: Queries, secret: string, guesser: string): Promise<void> {
  await queries.query(
    `delete from misses where (secret, guesser) in (
       select secret, guesser from misses
        where (secret = $1 and guesser = $2) or first_miss_at < now() - interval '1 day'
          for update skip locked)`,
    [secret, guesser],
  )
}
