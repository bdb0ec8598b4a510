import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { type RecordRow, toRecord } from '../records/read'
import { askedPlace } from '../sync/reads'

const banksQuery = z.object({ active_only: z.stringbool().default(true) })
const accountsQuery = z.object({
  branch_id: z.coerce.number().int().positive().nullable().default(null),
  include_deleted: z.stringbool().default(false),
})

export async function bankRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get('/api/v1/banks', request =>
    database.query(
      'select id, name, country, is_active from platform_banks where is_active or not $1 order by id',
      [banksQuery.parse(request.query).active_only],
    ),
  )

  /** The saved accounts of exactly one branch; without a branch, those that belong to none. */
  app.get('/api/v1/bank-account-profiles', async request => {
    const { branch_id, include_deleted } = accountsQuery.parse(request.query)
    const { businessId } = askedPlace(request)
    await requireMember(database, requireSession(request), businessId, branch_id)
    const rows = await database.query<RecordRow>(
      `select * from bank_account_profiles
        where business_id = $1 and branch_id is not distinct from $2 and ($3 or deleted_at is null) order by id`,
      [businessId, branch_id, include_deleted],
    )
    return rows.map(row => toRecord<'bank_account_profiles'>(row))
  })
}
