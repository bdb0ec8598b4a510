import { BlockList, isIPv6 } from 'node:net'
import { PRIVATE_NETWORKS } from '../printing/networkSettings'

const LOCAL = new BlockList()
for (const [address, bits] of Object.entries(PRIVATE_NETWORKS)) LOCAL.addSubnet(address, bits)
LOCAL.addSubnet('fc00::', 7, 'ipv6')
LOCAL.addAddress('::1', 'ipv6')

/** The address belongs to a network of its own, and not to the internet. */
export const isLocal = (ip: string) => LOCAL.check(ip, isIPv6(ip) ? 'ipv6' : 'ipv4')
