import type { FastifyInstance, FastifyPluginAsync } from 'fastify'
import { requireSession } from '../accounts/gate'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { databaseRoutes } from './database/routes'
import { redisRoutes } from './health/redis'
import { systemHealthRoutes } from './health/routes'
import { tenantImportRoutes } from './imports/routes'
import { logReadingRoutes } from './logs'
import { outboxActionRoutes } from './outboxes'
import { peopleRoutes } from './people'
import { registrationRoutes } from './registrations'
import { tenantRoutes } from './tenants/routes'

// biome-ignore format: one to a line and by the alphabet, so that additions merge by themselves
const CONSOLE_ROUTES: FastifyPluginAsync<Ground>[] = [
  databaseRoutes,
  logReadingRoutes,
  outboxActionRoutes,
  peopleRoutes,
  redisRoutes,
  registrationRoutes,
  systemHealthRoutes,
  tenantImportRoutes,
  tenantRoutes,
]

/** The one gate of all that only the platform owner may do. It is passed before a body is read or a socket opens. */
export async function consoleRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  app.addHook('onRequest', async (request, reply) => {
    if (!requireSession(request).isPlatformOwner)
      throw new Refusal(403, 'Only the platform owner can do this.')
    reply.header('cache-control', 'no-store')
  })
  for (const routes of CONSOLE_ROUTES) await app.register(routes, ground)
}
