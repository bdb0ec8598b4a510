import type { FastifyInstance } from 'fastify'
import type { Session } from '../accounts/sessions'
import { answererOf, limitPerMinute } from './addressLimit'
import { Refusal } from './refusal'

/**
 * For a short request that makes thousands of rows, which stay on everybody's disk. Gives a function that counts them, for one
 * founder and all his staff:
 *
 *     const countVouchers = limitADay(app, 50_000, 'vouchers')
 */
export function limitADay(
  app: FastifyInstance,
  most: number,
  rows: string,
): (sender: Pick<Session, 'person'>, count: number) => void {
  const mayMake = limitPerMinute(app, most, { minutes: 24 * 60 })
  return ({ person }, count) => {
    if (!mayMake(String(answererOf(person)), count))
      throw new Refusal(429, `Too many ${rows} were made today. Please go on tomorrow.`)
  }
}
