/*
 * Settles which business a voucher request is about and whether its sender may make it. The
 * business comes from the place that the request asks for, the session's person must be a member
 * of it, and a named right is checked last, on that same member.
 */
import type { FastifyRequest } from 'fastify'
import type { Action } from '../../common/staff/permissions'
import { requireSession } from '../accounts/gate'
import { requireMember, requireRight } from '../accounts/rights'
import type { Queries } from '../database/database'
import { askedPlace } from '../sync/reads'

export const VOUCHERS = '/api/v1/gift-vouchers'

/** The business whose vouchers are meant: always the session's. */
export async function requireVoucherMember(queries: Queries, request: FastifyRequest) {
  const { businessId } = askedPlace(request)
  return { businessId, member: await requireMember(queries, requireSession(request), businessId) }
}

/** Without `right` every member may ask. */
export async function requireVoucherRight(
  queries: Queries,
  request: FastifyRequest,
  right?: Action<'gift_vouchers'>,
): Promise<number> {
  const { businessId, member } = await requireVoucherMember(queries, request)
  if (right) requireRight(member, 'gift_vouchers', right)
  return businessId
}
