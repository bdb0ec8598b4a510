import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Person } from '../accounts/people'
import { Refusal } from './refusal'
import { fairTurns, SENDER_HAS_GONE } from './turns'

/**
 * Gives a function that counts a request and says whether its address may go on:
 *
 *     const mayAsk = limitAddresses(app, 30)
 *
 * Each process counts for itself: this holds back floods and guessing, it is no exact quota.
 */
export function limitAddresses(
  app: FastifyInstance,
  perMinute: number,
): (request: FastifyRequest, weight?: number) => boolean {
  const mayGoOn = limitPerMinute(app, perMinute)
  return (request, weight) => mayGoOn(networkOf(request.ip), weight)
}

/** The same for whoever else is counted, such as a branch. */
export function limitPerMinute(
  app: FastifyInstance,
  most: number,
  { minutes = 1 } = {},
): (who: string, weight?: number) => boolean {
  const counts = new Map<string, number>()
  const timer = setInterval(() => counts.clear(), minutes * 60_000)
  app.addHook('onClose', async () => clearInterval(timer))
  return (who, weight = 1) => {
    const count = (counts.get(who) ?? 0) + weight
    counts.set(who, count)
    return count <= most
  }
}

/** For what stays open. Gives a function that takes a place, and gives the one that frees it; null when he has all that he gets. */
export function limitOpenOfEach(most: number): (who: string) => (() => void) | null {
  const counts = new Map<string, number>()
  return who => {
    const count = counts.get(who) ?? 0
    if (count >= most) return null
    counts.set(who, count + 1)
    return () => {
      const left = (counts.get(who) ?? 1) - 1
      if (left > 0) counts.set(who, left)
      else counts.delete(who)
    }
  }
}

/** The same for the address of a request. */
export function limitOpen(mostPerAddress: number): (request: FastifyRequest) => (() => void) | null {
  const takePlace = limitOpenOfEach(mostPerAddress)
  return ({ ip }) => takePlace(networkOf(ip))
}

const MOST_AT_ONCE = 8
/** People on one mobile network share an address, and pages ask for several things at once. */
const MOST_OF_AN_ADDRESS = 40

/**
 * For questions of strangers that cost much: gives a function that answers those of one address one after the other, and
 * few at a time of all addresses together. However many come, the shops' own work finds the database free.
 */
export function oneByOne(): <Result>(
  request: FastifyRequest,
  work: () => Promise<Result>,
) => Promise<Result> {
  const takeTurn = fairTurns(MOST_AT_ONCE)
  const takePlace = limitOpen(MOST_OF_AN_ADDRESS)
  return async (request, work) => {
    const leave = takePlace(request)
    if (!leave) throw new Refusal(429, 'Too much is asked at once. Please try again in a minute.')
    try {
      return await takeTurn(lineOf(request.ip), () => {
        requireAsker(request)
        return work()
      })
    } finally {
      leave()
    }
  }
}

/** What is read for somebody who has gone while he waited, others wait for. */
export function requireAsker({ socket }: FastifyRequest): void {
  if (socket.destroyed) throw SENDER_HAS_GONE
}

/** As people know it: a server that listens on both protocols hears from 127.0.0.1 as ::ffff:127.0.0.1. */
export const addressOf = ({ ip }: FastifyRequest) => ip.replace(/^::ffff:(?=[\d.]+$)/i, '')

/** Who shares the server with all others. An owner may have many businesses, and a business many people. */
export const askersOf = ({ session, ip }: Pick<FastifyRequest, 'session' | 'ip'>): string[] =>
  session ? askersFor(session.person, session.businessId) : [`network ${networkOf(ip)}`, `line ${lineOf(ip)}`]

/** Also what works for somebody without a session of his, such as his AI apps. */
export const askersFor = (person: Answering, businessId: number | null): string[] => [
  `person ${person.id}`,
  `business ${businessId ?? `of ${person.id}`}`,
  `founder ${answererOf(person)}`,
]

export type Answering = Pick<Person, 'id' | 'founder_id' | 'first_id'>

/** What lasts is counted for him: whoever has one mobile number can make as many accounts as he likes for his staff. */
export const answererOf = ({ id, founder_id, first_id }: Answering): number => founder_id ?? first_id ?? id

/** Every home has countless IPv6 addresses, which share their first 56 bits; those of one network in it share 64. */
export function networkOf(ip: string, bits = 56): string {
  if (!ip.includes(':') || ip.includes('.')) return ip
  const [head = [], tail = []] = ip.split('::').map(part => part.split(':').filter(Boolean))
  const zeros = Array(8 - head.length - tail.length).fill('0')
  const digits = [...head, ...zeros, ...tail].map(part => part.padStart(4, '0')).join('')
  return digits.slice(0, bits / 4)
}

/** Some lines have many times as many. They count as one where that holds back nobody else. */
export const lineOf = (ip: string) => networkOf(ip, 48)
