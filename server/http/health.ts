import type { FastifyInstance } from 'fastify'

/** Every till asks once a minute, so that the answer costs nothing. */
export async function healthRoutes(app: FastifyInstance): Promise<void> {
  for (const address of ['/api/v1/health', '/api/health']) app.get(address, async () => ({ status: 'ok' }))
}
