/*
 * Both routes take the session, let listSalesBranches settle which branches it may see and have
 * sumToday add those up, so neither tests the right itself. They differ when nothing may be seen:
 * the first refuses with 403, while the second answers with zeros and has_permission false.
 * Neither answer may be cached.
 */
import type { FastifyInstance } from 'fastify'
import { toCents } from '../../common/money'
import { formatBusinessDateYmd } from '../../common/time/time'
import { requireSession } from '../accounts/gate'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { listSalesBranches, sumToday } from './today'

/** What the shops have sold today. */
export async function salesRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get('/api/v1/sales/today-all-branches', async (request, reply) => {
    const session = requireSession(request)
    const branches = await listSalesBranches(database, session)
    if (!branches.length && !session.isPlatformOwner)
      throw new Refusal(403, 'You do not have the right to see sales.')
    reply.header('cache-control', 'no-store')
    const sums = await sumToday(database, branches)
    // The date follows the session's own branch, or the first visible one. A platform owner
    // without branches has neither, so the zone is null.
    const here = branches.find(branch => branch.branch_id === session.branchId) ?? branches[0]
    return {
      branches: sums,
      total_sales: sums.reduce((cents, branch) => cents + toCents(branch.total_sales), 0) / 100,
      date: formatBusinessDateYmd(new Date(), here?.timezone || null),
    }
  })

  app.get('/api/v1/sales/today-summary', async (request, reply) => {
    const session = requireSession(request)
    const branches = await listSalesBranches(database, session)
    // An own branch that may not be seen leaves an empty list, and so no sales.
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
