import type { FastifyInstance } from 'fastify'
import type { Ground } from '../ground'

export async function logRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.post('/api/v1/logs', async () => {
    await database.query('select 1')
    return { success: true }
  })
}
