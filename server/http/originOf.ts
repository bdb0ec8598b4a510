import type { FastifyRequest } from 'fastify'
import { publicOrigin } from '../../common/text/publicOrigin'
import type { Config } from '../config'

/** "https://pos.example.lk": this server under the name by which it was asked. */
export const originOf = (request: FastifyRequest) => `${request.protocol}://${request.host}`

/** For links that customers get; empty where none would reach this server. */
export const publicOriginOf = ({ publicUrl }: Config, request: FastifyRequest) =>
  publicOrigin(publicUrl, originOf(request))
