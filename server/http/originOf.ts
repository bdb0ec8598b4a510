import type { FastifyRequest } from 'fastify'

/** "https://pos.example.lk": this server under the name by which it was asked. */
export const originOf = (request: FastifyRequest) => `${request.protocol}://${request.host}`
