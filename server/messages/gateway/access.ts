/*
 * Settles which branch a request is about and whether the person may act there. The branch comes
 * either from the query or body, or from the stored row whose id stands in the address. Both ways
 * pass through `requireAt` before anything is returned.
 */
import type { FastifyRequest } from 'fastify'
import { z } from 'zod'
import { requireSession } from '../../accounts/gate'
import { requireFullRole, requireMember } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { findRecord } from '../../records/read'
import type { Branch } from './queue'

/**
 * Takes `7` and `'7'` alike. An empty string becomes 0 and `'abc'` NaN, and both are refused, as
 * is 1.5.
 */
const id = z.union([z.string(), z.number()]).transform(Number).pipe(z.number().int().positive())
const branchForm = z.object({ business_id: id, branch_id: id })

type Who = 'member' | 'manager'

async function requireAt(queries: Queries, request: FastifyRequest, branch: Branch, who: Who): Promise<void> {
  const member = await requireMember(queries, requireSession(request), branch.business_id, branch.branch_id)
  if (who === 'manager') requireFullRole(member)
}

/** The branch that a query or a body names. */
export async function askedBranch(queries: Queries, request: FastifyRequest, who: Who): Promise<Branch> {
  const branch = branchForm.parse(request.method === 'GET' ? request.query : request.body)
  // Rights come first, so a stranger is refused before he learns whether the branch exists.
  await requireAt(queries, request, branch, who)
  const record = await findRecord(queries, 'branches', branch.business_id, branch.branch_id)
  if (!record || record.deleted_at) throw new Refusal(404, 'This branch does not exist.')
  return branch
}

/**
 * Each piece ends where `id = $1` can follow. A disconnected phone counts as gone.
 */
const FROM = {
  phone: 'sms_phones where enabled and',
  code: 'sms_pairings where',
  campaign: 'sms_campaigns where',
}

/** What the address names, for an owner or admin of its branch. */
export async function managed(queries: Queries, request: FastifyRequest, what: keyof typeof FROM) {
  const [row] = await queries.query<Branch & { id: number }>(
    `select id, business_id, branch_id from ${FROM[what]} id = $1`,
    [z.object({ id }).parse(request.params).id],
  )
  if (!row) throw new Refusal(404, `This ${what} is no longer there.`)
  // Only the row tells the branch, so here the rights can be checked only after the lookup.
  await requireAt(queries, request, row, 'manager')
  return row
}
