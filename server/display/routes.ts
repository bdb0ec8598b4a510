import type { FastifyInstance } from 'fastify'
import type { Ground } from '../http/ground'
import { displaySocket } from './displaySocket'
import { mediaRoutes } from './mediaRoutes'
import { pairingRoutes } from './pairingRoutes'
import { settingsRoutes } from './settings'

/** The screen that faces the customer: how it finds its till, hears of the bill, and what else it shows. */
export async function displayRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  for (const routes of [pairingRoutes, displaySocket, settingsRoutes, mediaRoutes])
    await app.register(routes, ground)
}
