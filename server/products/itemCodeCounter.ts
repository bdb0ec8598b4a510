/*
 * Serves the last item code stored for one branch, once the query is valid and the asker is a
 * member there. It reads item_codes and not the products, so a deletion does not lower the answer.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Ground } from '../http/ground'

const id = z.coerce.number().int().positive()
const counterQuery = z.object({ business_id: id, branch_id: id })

export async function itemCodeCounterRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  /** The highest code that the branch has given out, also when its product is gone. Every member sees item codes. */
  app.get('/api/v1/products/item-code-counter', async (request, reply) => {
    const { business_id, branch_id } = counterQuery.parse(request.query)
    await requireMember(database, requireSession(request), business_id, branch_id)
    const [counter] = await database.query<{ code: string }>(
      'select last_code::text as code from item_codes where business_id = $1 and branch_id = $2',
      [business_id, branch_id],
    )
    reply.header('cache-control', 'no-store')
    // A branch without a row has given out no code yet and gets null; otherwise the code is text,
    // such as '2'.
    return { business_id, branch_id, latest_item_code: counter?.code ?? null }
  })
}
