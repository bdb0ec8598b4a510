/*
 * listSalesBranches works out which branches a session may see, and sumToday adds up the sales of
 * the branches it is handed, in one query. The second checks no rights, so its list has to come
 * from the first. The time zone of the business travels along with each branch, because it decides
 * when today begins and ends, and is taken off again before the result goes out.
 */
import type { Branch } from '../../common/records/kinds'
import { hasBranchAccess, hasPermission } from '../../common/staff/permissions'
import { getSlTodayBoundsMs } from '../../common/time/time'
import { findMember } from '../accounts/rights'
import { listMemberships } from '../accounts/scope'
import type { Session } from '../accounts/sessions'
import type { Queries } from '../database/database'
import { listRecords, numberIn, type RecordRow, toRecord } from '../records/read'

export interface BranchSales {
  business_id: number
  branch_id: number
  branch_name: string
  branch_code?: string
  business_name: string
  total_sales: number
  /** Bills, without refunds. */
  bill_count: number
  /**
   * An ISO time in UTC, or null when no sale of today was added up.
   */
  last_bill_at: string | null
}

interface OpenBranch
  extends Pick<BranchSales, 'business_id' | 'branch_id' | 'branch_name' | 'branch_code' | 'business_name'> {
  /**
   * Empty when the business names none; sumToday then asks for the bounds of the day with null.
   */
  timezone: string
}

/** The branches whose sales a person may see, wherever he works. */
export async function listSalesBranches(queries: Queries, session: Session): Promise<OpenBranch[]> {
  // A platform owner needs no membership, so the checks below are passed over.
  if (session.isPlatformOwner) return listAllBranches(queries)
  const open = await Promise.all(
    (await listMemberships(queries, session.person)).map(async ({ business_id }) => {
      const member = await findMember(queries, session, business_id)
      // A business without the right adds an empty list instead of failing, so the person's other
      // businesses still show.
      if (!member || !hasPermission(member.role, member.grants, 'reports', 'view_sales')) return []
      const [business] = await listRecords(queries, 'businesses', business_id)
      const branches = await listRecords(queries, 'branches', business_id)
      return branches
        .filter(branch => hasBranchAccess(member, branch.id))
        .map(branch => toOpenBranch(branch, business))
    }),
  )
  return open.flat()
}

async function listAllBranches(queries: Queries): Promise<OpenBranch[]> {
  // The row of a business carries its own id as business_id too, hence the double condition.
  // Deleted branches, and those of deleted businesses, stay out.
  const rows = await queries.query<RecordRow & { business: { business_name: string; timezone: string } }>(
    `select branch.*, business.data as business from branches branch
       join businesses business on business.business_id = branch.business_id and business.id = branch.business_id
      where branch.deleted_at is null and business.deleted_at is null order by branch.id`,
  )
  return rows.map(({ business, ...row }) => toOpenBranch(toRecord<'branches'>(row), business))
}

const toOpenBranch = (
  branch: Branch,
  business: { business_name?: string; timezone?: string } | undefined,
): OpenBranch => ({
  business_id: branch.business_id,
  branch_id: branch.id,
  branch_name: branch.branch_name,
  branch_code: branch.branch_code,
  business_name: business?.business_name ?? '',
  timezone: business?.timezone ?? '',
})

/**
 * A missing field and a JSON null both read as SQL null, so `total` steps in for either.
 */
const AMOUNT = `coalesce(data->>'total_amount', data->>'total')`

/**
 * Every home page asks for these sums after every sale, so the database adds them up itself. The rules are those of
 * `common/sale/classification.ts`; the test holds both against each other.
 */
export async function sumToday(queries: Queries, branches: OpenBranch[]): Promise<BranchSales[]> {
  // Hundreds of branches lie in few time zones.
  const zones = new Set(branches.map(({ timezone }) => timezone))
  // The bounds are worked out once for each zone: 500 branches in two zones need two calculations.
  const today = new Map([...zones].map(zone => [zone, getSlTodayBoundsMs(zone || null)]))
  // This list must keep the length and order of `branches`, because unnest pairs the arrays by
  // position. A gap would give later branches the day of another.
  const days = branches.flatMap(({ timezone }) => today.get(timezone) ?? [])
  // A completed sale of 100, a refunded one of 40 and a refund of -30 give a total of 110 but one
  // bill. A refund_id of '7' or '007' marks a refund, '0' or an empty one does not. Rows are
  // grouped by branch_id alone, so these ids must not repeat between businesses.
  const sums = await queries.query<
    Pick<BranchSales, 'branch_id' | 'total_sales' | 'bill_count'> & { last_bill_at: Date }
  >(
    `select branch_id, sum(amount)::float8 as total_sales,
            count(*) filter (where status <> 'refunded' and not is_refund and amount >= 0) as bill_count,
            max(created_at) as last_bill_at
       from (select branch_id, created_at, lower(coalesce(data->>'status', '')) as status,
                    coalesce(data->>'is_refund', '') in ('true', '1')
                      or coalesce(data->>'refund_id', '') ~ '^0*[1-9]\\d*$' as is_refund,
                    ${numberIn(AMOUNT)} as amount
               from sales join unnest($1::bigint[], $2::bigint[], $3::timestamptz[], $4::timestamptz[])
                            as asked (business_id, branch_id, day_start, day_end) using (business_id, branch_id)
              where business_id = any($1) and created_at between day_start and day_end and deleted_at is null) sale
      where status in ('', 'completed') or (status = 'refunded' and amount <> 0)
      group by branch_id`,
    [
      branches.map(branch => branch.business_id),
      branches.map(branch => branch.branch_id),
      days.map(day => new Date(day.startMs)),
      days.map(day => new Date(day.endMs)),
    ],
  )
  const sumOf = new Map(sums.map(sum => [sum.branch_id, sum]))
  // A branch that sold nothing has no row in the answer, so it gets zeros and null here. The
  // result keeps the order of `branches`.
  return branches.map(({ timezone, ...branch }) => {
    const sum = sumOf.get(branch.branch_id)
    return {
      ...branch,
      total_sales: sum?.total_sales ?? 0,
      bill_count: sum?.bill_count ?? 0,
      last_bill_at: sum?.last_bill_at?.toISOString() ?? null,
    }
  })
}
