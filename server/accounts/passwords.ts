import { compare, hash } from 'bcryptjs'
import type { Queries } from '../database/database'
import { Refusal } from '../refusal'

const COST = 10
const MAX_MISSES = 10
/** A hash of nothing, so that a name nobody has takes as long to refuse as a wrong password. */
const NOBODY = '$2b$10$YAGdaUGnyYdEbP68nS0JiuIGHfMhwpuA/7xSezOMPzm0v3qk517Oi'

export function hashSecret(secret: string): Promise<string> {
  return hash(secret, COST)
}

export function matchesSecret(secret: string, storedHash: string): Promise<boolean> {
  return compare(secret, storedHash)
}

/** Also ends the wait that wrong passwords have brought. */
export async function setPassword(queries: Queries, personId: number, secretHash: string): Promise<void> {
  await queries.query(
    `insert into passwords (person_id, hash) values ($1, $2)
     on conflict (person_id) do update set hash = excluded.hash, misses = 0`,
    [personId, secretHash],
  )
}

/**
 * Ten wrong passwords in ten minutes close the account to passwords until the ten minutes are over. Misses count per
 * account: a whole shop has one address. Each try counts before it is looked at, so that many at once gain nothing.
 */
export async function isPasswordOf(
  queries: Queries,
  personId: number | undefined,
  password: string,
): Promise<boolean> {
  const [stored] = await queries.query<{ hash: string; misses: number }>(
    `update passwords set
       misses = case when first_miss_at < now() - interval '10 minutes' then 1 else misses + 1 end,
       first_miss_at = case when first_miss_at < now() - interval '10 minutes' or misses = 0 then now() else first_miss_at end
     where person_id = $1 returning hash, misses`,
    [personId ?? null],
  )
  if (stored && stored.misses > MAX_MISSES)
    throw new Refusal(429, 'Too many wrong passwords. Please wait ten minutes and try again.')

  const matches = await matchesSecret(password, stored?.hash ?? NOBODY)
  if (!stored || !matches) return false
  await queries.query('update passwords set misses = 0 where person_id = $1', [personId])
  return true
}
