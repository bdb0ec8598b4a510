/*
 * Adds the routes of seven modules to one Fastify app and hands the same ground to each of them.
 */
import type { FastifyInstance } from 'fastify'
import type { Ground } from '../http/ground'
import { branchRoutes } from './branchRoutes'
import { businessRoutes } from './businessRoutes'
import { googleRoutes } from './googleRoutes'
import { registrationRoutes } from './registrationRoutes'
import { sharingRoutes } from './sharingRoutes'
import { signInRoutes } from './signInRoutes'
import { staffRoutes } from './staffRoutes'

/** People and what they own: sign-in, registration, businesses and branches. */
export async function accountRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  // Each is awaited before the next, so a module that fails to load stops the start there with its
  // own error.
  for (const routes of [
    signInRoutes,
    registrationRoutes,
    googleRoutes,
    businessRoutes,
    branchRoutes,
    sharingRoutes,
    staffRoutes,
  ])
    await app.register(routes, ground)
}
