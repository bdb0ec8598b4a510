import type { FastifyInstance } from 'fastify'
import { requireSession } from '../accounts/gate'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { listSalesBranches, sumToday } from './today'

/** What the shops have sold today. */
export async function salesRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get('/api/v1/sales/today-all-branches', async (request, reply) => {
    const branches = await listSalesBranches(database, requireSession(request))
    if (!branches.length) throw new Refusal(403, 'You do not have the right to see sales.')
    reply.header('cache-control', 'no-store')
    return { branches: await sumToday(database, branches) }
  })

  app.get('/api/v1/sales/today-summary', async (request, reply) => {
    const session = requireSession(request)
    const branches = await listSalesBranches(database, session)
    const [sales] = await sumToday(
      database,
      branches.filter(branch => branch.branch_id === session.branchId),
    )
    reply.header('cache-control', 'no-store')
    return {
      has_permission: sales !== undefined,
      total_sales: sales?.total_sales ?? 0,
      bill_count: sales?.bill_count ?? 0,
      last_bill_at: sales?.last_bill_at ?? null,
    }
  })
}
