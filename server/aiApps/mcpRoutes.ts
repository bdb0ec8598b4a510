/*
 * Answers the requests that AI applications send over the Model Context Protocol. The bearer token
 * of a request is first turned into a grant; without one the answer is a 401 naming the address of
 * the resource metadata, where an app can begin the connection served by `oauthRoutes`. With a
 * grant, a server, a toolbox and a transport are built for that single request, the tools are
 * offered, and the transport writes the answer to the raw response itself.
 */
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import type { FastifyInstance } from 'fastify'
import { tokenOf } from '../accounts/gate'
import { askFor } from '../database/askers'
import { askersFor } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { originOf } from '../http/originOf'
import { Refusal } from '../http/refusal'
import { findGrant } from './grants'
import { MCP_PATH, RESOURCE_PATH } from './oauthRoutes'
import { offerAnalysis } from './tools/analysis'
import { offerCatalogue } from './tools/catalogue'
import { offerCustomers } from './tools/customers'
import { offerPhotos } from './tools/photos'
import { offerStock } from './tools/stock'
import { createToolbox } from './tools/toolbox'

/** Where AI applications work. Nothing is kept between two requests, so each is tested against the rights of that moment. */
export async function aiAppMcpRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  app.route({
    method: ['GET', 'POST', 'DELETE'],
    url: MCP_PATH,
    async handler(request, reply) {
      const origin = originOf(request)
      const grant = await findGrant(ground, tokenOf(request) ?? '')
      // The grant is tested before the method, so a GET without a valid token gets the 401 that
      // starts a connection, not the 405.
      if (!grant)
        return reply
          .code(401)
          .header('www-authenticate', `Bearer resource_metadata="${origin}${RESOURCE_PATH}"`)
          .send({ error: 'invalid_token', error_description: 'Connect this app to your shop first.' })
      if (request.method !== 'POST') return reply.code(405).header('allow', 'POST').send()
      // All tills wait while each of them is answered.
      if (Array.isArray(request.body) && request.body.length > 1)
        throw new Refusal(413, 'Please send one message at a time.')

      const server = new McpServer({ name: 'Tavro', version: '1' })
      const toolbox = createToolbox(server, ground, grant, {
        origin,
        hasGone: () => request.socket.destroyed,
        hold: bytes => void reply.raw.once('close', app.holdAnswer(request.socket, request.ip, bytes)),
      })
      for (const offer of [offerCatalogue, offerStock, offerPhotos, offerAnalysis, offerCustomers])
        offer(toolbox)
      // Without a session id generator the transport keeps no session, and with
      // `enableJsonResponse` it answers in one JSON body instead of an event stream.
      const transport = new StreamableHTTPServerTransport({
        sessionIdGenerator: undefined,
        enableJsonResponse: true,
      })
      // From `hijack` on Fastify sends nothing for this reply; the transport owns the response.
      // Its close ends the server, whether the answer was finished or broken off.
      reply.hijack().raw.on('close', () => void server.close())
      await server.connect(transport)
      await askFor(askersFor(grant.person, grant.business_id), () =>
        transport.handleRequest(request.raw, reply.raw, request.body ?? {}),
      )
    },
  })
}
