import type { FastifyRequest } from 'fastify'
import { networkOf } from '../http/addressLimit'
import { isLocal } from '../http/localNetwork'

/** The same for all devices behind one router: its public address, or "local" where the server is behind it, too. */
export const shopNetworkOf = ({ ip }: FastifyRequest): string => (isLocal(ip) ? 'local' : networkOf(ip, 64))
