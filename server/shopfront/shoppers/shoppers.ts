/*
 * Opens and recognises the sessions of a shop's customers. signIn hands out a random token and
 * stores only its hash, and findShopper hashes the token it receives to find the session and its
 * shopper. The form texts and the answers to taken contacts are kept here as well.
 */
import { createHash, randomBytes } from 'node:crypto'
import { z } from 'zod'
import type { ShopCustomer } from '../../../common/shop/orders'
import { isTaken, type Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'

/** An account of one shop. It is no person of the back office, and its token opens nothing else. */
export interface Shopper extends ShopCustomer {
  business_id: number
  id: number
  password_hash: string
  favourites: number[]
  cart: { product_id: number; quantity: number }[]
}

/**
 * Blanks at both ends are cut before the length is counted.
 */
export const shopperText = (what: string, longest: number) =>
  z.string().trim().max(longest, `Your ${what} is too long: ${longest} letters at most.`)

/**
 * Storing and finding must use the same hash, or every session is lost. A fast hash without salt
 * will do, because the token is 32 random bytes and not a chosen password.
 */
const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')

export async function findShopper(queries: Queries, businessId: number, token: string | null | undefined) {
  if (!token) return undefined
  // The session must belong to this shop. Its year counts from created_at, which nothing here
  // moves on, so using the token does not prolong it.
  const [shopper] = await queries.query<Shopper>(
    `select shoppers.* from shopper_sessions session
       join shoppers on shoppers.business_id = session.business_id and shoppers.id = shopper_id
      where session.business_id = $1 and token_hash = $2 and created_at > now() - interval '1 year'`,
    [businessId, hashOf(token)],
  )
  return shopper
}

export async function signIn(queries: Queries, { business_id, id, name, phone, email, address }: Shopper) {
  // The token itself leaves only in this answer and cannot be read back from the table. Earlier
  // sessions stay, so several devices can be signed in together.
  const token = randomBytes(32).toString('base64url')
  await queries.query(
    'insert into shopper_sessions (business_id, token_hash, shopper_id) values ($1, $2, $3)',
    [business_id, hashOf(token), id],
  )
  return { token, customer: { name, phone, email, address } }
}

/**
 * Does not return, so after a catch the result keeps the type of the successful query. Errors
 * other than these two are thrown on unchanged.
 */
export function refuseTaken(error: unknown): never {
  if (isTaken(error, 'shoppers_phone'))
    throw new Refusal(409, 'This phone number already has an account here.')
  if (isTaken(error, 'shoppers_email')) throw new Refusal(409, 'This email already has an account here.')
  throw error
}
