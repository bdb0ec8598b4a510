/*
 * Answers with the totals of a catalogue, for one branch or the whole business, reckoned by a
 * single query. The place comes from the query or else from the request's own place, then
 * membership, branch access and the right to see totals are checked before the database counts.
 * Any change to the SQL must be matched in summarizeInSteps, or device and server show different
 * totals.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { SummaryReply } from '../../common/products/summary'
import { hasPermission, openBranchIds } from '../../common/staff/permissions'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { numberIn } from '../records/read'
import { askedPlace } from '../sync/reads'

/**
 * May be missing, but if given it must be a positive whole number; an empty text becomes 0 and
 * fails.
 */
const id = z.coerce.number().int().positive().optional()
const summaryQuery = z.object({ business_id: id, branch_id: id })

/** The names of all products are sorted. */
const plain = (text: string) => `nullif(left(lower(trim(${text})), 500), '')`

/** Counts as `summarizeInSteps` does on a device. */
const SUMMARY = `
  with counted as materialized (
    select ${numberIn(`p.data->>'stock'`)} as stock,
           ${numberIn(`coalesce(p.data->>'average_cost', p.data->>'cost_price')`)} as cost,
           ${numberIn(`p.data->>'selling_price'`)} as price,
           ${plain(`p.data->>'product_name'`)} as name,
           ${plain(`p.data->>'variant_name'`)} as variant,
           coalesce(${plain(`p.data->>'category_name'`)}, ${plain(`c.data->>'category_name'`)},
                    'id:' || ${plain(`coalesce(p.data->>'category_id', p.data->>'category_local_id')`)}) as category
      from products p
      left join categories c on c.business_id = $1 and c.id::text = p.data->>'category_id' and c.deleted_at is null
     where p.business_id = $1 and ($2::bigint is null or p.branch_id = $2) and p.deleted_at is null
       and coalesce(p.data->>'is_active', '') not in ('false', 'f', '0'))
  select count(*) as total_products,
         coalesce(sum(round(stock * cost, 2)), 0)::float8 as total_cost_value,
         coalesce(sum(round(stock * price, 2)), 0)::float8 as total_sale_value,
         count(distinct category collate "C") as total_categories,
         count(distinct name collate "C") as total_items,
         count(variant) as total_variants,
         round(coalesce(sum(stock), 0), 3)::float8 as total_stock_qty
    from counted`

export async function productSummaryRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  /** A missing right is an answer, no refusal: the screens that ask show their other parts all the same. */
  app.get('/api/v1/products/summary', async request => {
    const place = askedPlace(request)
    // The defaults step in only for an id that was not sent. The branch may still be null
    // afterwards, which stands for all branches.
    const { business_id = place.businessId, branch_id = place.branchId } = summaryQuery.parse(request.query)
    const member = await requireMember(database, requireSession(request), business_id, branch_id)
    const { role, grants } = member
    // Without a branch it is the whole business.
    if (branch_id === null && openBranchIds(member))
      throw new Refusal(403, 'You do not have access to all branches. Please choose one.')
    // Role and grants come from the membership, so this follows requireMember. Somebody outside
    // the business is refused there and never gets this answer.
    if (!hasPermission(role, grants, 'products', 'view_summary')) return { has_permission: false }
    // A null branch_id switches the branch filter off. Without a group by, the query gives one row
    // even for an empty catalogue, with zeros in it. Names and categories count once each, but
    // variants once per product that has one.
    const [totals] = await database.query<Omit<SummaryReply, 'has_permission'>>(SUMMARY, [
      business_id,
      branch_id,
    ])
    return { has_permission: true, ...totals }
  })
}
