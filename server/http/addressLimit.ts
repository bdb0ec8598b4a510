import type { FastifyInstance, FastifyRequest } from 'fastify'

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
): (request: FastifyRequest) => boolean {
  const mayGoOn = limitPerMinute(app, perMinute)
  return request => mayGoOn(networkOf(request.ip))
}

/** The same for whoever else is counted, such as a branch. */
export function limitPerMinute(app: FastifyInstance, perMinute: number): (who: string) => boolean {
  const counts = new Map<string, number>()
  const everyMinute = setInterval(() => counts.clear(), 60_000)
  app.addHook('onClose', async () => clearInterval(everyMinute))
  return who => {
    const count = (counts.get(who) ?? 0) + 1
    counts.set(who, count)
    return count <= perMinute
  }
}

/** Every home has countless IPv6 addresses, which share their first half. */
export function networkOf(ip: string): string {
  if (!ip.includes(':') || ip.includes('.')) return ip
  const [head = [], tail = []] = ip.split('::').map(part => part.split(':').filter(Boolean))
  const zeros = Array(8 - head.length - tail.length).fill('0')
  return [...head, ...zeros, ...tail].slice(0, 4).join(':')
}
