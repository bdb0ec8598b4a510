import type { FastifyInstance } from 'fastify'
import type { Ground } from '../http/ground'
import { integrityRoutes } from './integrity/routes'
import { downloadRoutes } from './pull/routes'
import { pushRoutes } from './push/routes'
import { readRoutes } from './reads'
import { streamRoutes } from './stream/routes'
import { trueRecordRoutes } from './trueRecords'

/** How devices send their changes, get those of others, and compare what they hold. */
export async function syncRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  for (const routes of [
    pushRoutes,
    streamRoutes,
    readRoutes,
    downloadRoutes,
    integrityRoutes,
    trueRecordRoutes,
  ])
    await app.register(routes, ground)
}
