import { BlockList, isIPv6 } from 'node:net'
import type { FastifyRequest } from 'fastify'
import { networkOf } from '../http/addressLimit'
import { PRIVATE_NETWORKS } from '../printing/networkSettings'

const LOCAL = new BlockList()
for (const [address, bits] of Object.entries(PRIVATE_NETWORKS)) LOCAL.addSubnet(address, bits)
LOCAL.addSubnet('fc00::', 7, 'ipv6')
LOCAL.addAddress('::1', 'ipv6')

/** The same for all devices behind one router: its public address, or "local" where the server is behind it, too. */
export function shopNetworkOf({ ip }: FastifyRequest): string {
  return LOCAL.check(ip, isIPv6(ip) ? 'ipv6' : 'ipv4') ? 'local' : networkOf(ip, 64)
}
