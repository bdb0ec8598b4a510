/*
 * Lists businesses and branches, previews what deleting one would remove, and deletes it for good.
 * Every route with an id loads the record first, so an unknown one ends in a 404. A deletion then
 * compares the typed name with the stored one, wipes, and logs the counts of what went; the order
 * matters, since the name check is the last stop before data is gone.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { DeletePreview, HardDeleteResult, RowCounts } from '../../../common/console/tenants'
import { sumOf } from '../../../common/money'
import { idParams } from '../../accounts/forms'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { logAction } from '../../logs/writeLog'
import { findRecord, type RecordRow, toRecord } from '../../records/read'
import { otherBranches, previewBranch, previewBusiness, wipeBranch, wipeBusiness } from './wipe'

const TENANTS = '/api/v1/admin/tenants'

/**
 * Adds up the counts of all tables: 3 rows in one and 2 in another give 5.
 */
const totalOf = (counts: RowCounts) => sumOf(Object.values(counts), count => count)

/**
 * Spaces around either name are ignored, but case counts. An empty name is refused even if the
 * record has none, so a blank field never confirms a deletion.
 */
function requireName(body: unknown, name: string | undefined): void {
  const typed = z.object({ confirm_name: z.string().trim() }).parse(body).confirm_name
  if (!typed || typed !== name?.trim())
    throw new Refusal(400, 'The typed name does not match. Nothing was deleted.')
}

export async function tenantRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground

  async function requireBusiness(params: unknown) {
    const { id } = idParams.parse(params)
    const business = await findRecord(database, 'businesses', id, id)
    if (!business) throw new Refusal(404, 'This business is not on the server. Please refresh the list.')
    return business
  }

  /** Also one whose deletion broke off: deleted again, it leaves no payments without their bills. */
  async function requireBranch(params: unknown) {
    // `?` asks only whether the key `is_wiped` exists, whatever its value. A deleted branch
    // without that key is not found.
    const [row] = await database.query<RecordRow>(
      `select * from branches where id = $1 and (deleted_at is null or data ? 'is_wiped')`,
      [idParams.parse(params).id],
    )
    if (!row) throw new Refusal(404, 'This branch is not on the server. Please refresh the list.')
    return toRecord<'branches'>(row)
  }

  // Inside the subquery the bare `business_id` is the branch's own column. Deleted branches are
  // not counted, and a business without branches shows 0.
  app.get(`${TENANTS}/businesses`, async () => ({
    businesses: await database.query(
      `select id, coalesce(data->>'business_name', '') as business_name, data->>'email' as email,
              (select count(*) from branches where business_id = business.id and deleted_at is null) as branch_count
         from businesses business order by lower(data->>'business_name'), id`,
    ),
  }))

  // `@>` gives false where the flag is missing from the data; reading it with `->>` would give
  // null.
  app.get(`${TENANTS}/branches`, async () => ({
    branches: await database.query(
      `select id, business_id, coalesce(data->>'branch_name', '') as branch_name,
              data @> '{"is_main_branch": true}' as is_main
         from branches where deleted_at is null order by id`,
    ),
  }))

  app.get(`${TENANTS}/businesses/:id/delete-preview`, async (request): Promise<DeletePreview> => {
    const tables = await previewBusiness(ground, (await requireBusiness(request.params)).id)
    return { total: totalOf(tables), tables }
  })

  app.get(`${TENANTS}/branches/:id/delete-preview`, async (request): Promise<DeletePreview> => {
    const branch = await requireBranch(request.params)
    const tables = await previewBranch(database, branch)
    const others = await otherBranches(database, branch)
    // No other branch means that this deletion would take the last one of the business, which the
    // console is told beside the counts.
    return { total: totalOf(tables), tables, only_branch_of_business: others.length === 0 }
  })

  app.post(`${TENANTS}/businesses/:id/hard-delete`, async (request): Promise<HardDeleteResult> => {
    const business = await requireBusiness(request.params)
    requireName(request.body, business.business_name)
    const deleted = await wipeBusiness(ground, business.id)
    // Name and id come from the record loaded before the wipe, so the log entry can still name
    // what is gone.
    await logAction(
      database,
      request,
      `Deleted the business ${business.business_name} (#${business.id})`,
      deleted,
    )
    return { total_deleted: totalOf(deleted), deleted }
  })

  app.post(`${TENANTS}/branches/:id/hard-delete`, async (request): Promise<HardDeleteResult> => {
    // A branch whose wipe broke off is found here again, so the same request can be repeated to
    // finish it.
    const branch = await requireBranch(request.params)
    requireName(request.body, branch.branch_name)
    const deleted = await wipeBranch(ground, branch)
    await logAction(database, request, `Deleted the branch ${branch.branch_name} (#${branch.id})`, deleted)
    return { total_deleted: totalOf(deleted), deleted }
  })
}
