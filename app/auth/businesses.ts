/*
 * Reads and changes businesses and branches for the screens. Reads ask the shared list first,
 * which renews itself when it is stale, and turn to the rows on the device when it cannot answer.
 * Writes go through one function that turns offline, failed and refused requests into a message
 * instead of an exception. After a successful write to a business or branch the shared list is
 * corrected at once and then refreshed in the background.
 */
import { callServer } from '../foundation/api'
import { emitAppEvent } from '../foundation/events'
import {
  forgetBranch,
  freshList,
  localBranches,
  localBusinesses,
  localOpenList,
  refreshAfterChange,
  remember,
} from './businessList'
import { plainServerText, type RawRecord, toBranch, toBusiness } from './businessRecords'
import type { Branch, BranchAccessUser, Business, InvitedUser, Outcome } from './types'

const PATH = '/api/v1/branches'

type BusinessFields = Partial<Omit<Business, 'id'>>
type BranchFields = Partial<Omit<Branch, 'id' | 'business_id'>>
type Reply = RawRecord & { success?: boolean; message?: string }
/**
 * Carries no data, so a method can hand a failed reply straight to its caller whatever its own
 * success would hold.
 */
type Failure = { success: false; message: string }

/** Every change needs the server; offline it says so before anything is sent. */
async function change<T extends object>(
  method: 'GET' | 'POST' | 'PUT' | 'DELETE',
  path: string,
  texts: { offline: string; failed: string },
  body?: object,
): Promise<({ success: true } & T & { message?: string }) | Failure> {
  // `onLine` being true does not promise that the server can be reached, so the call below can
  // still fail.
  if (!navigator.onLine) return { success: false, message: texts.offline }
  const answer = await callServer<Reply>(PATH + path, { method, body, fallback: texts.failed })
  if (!answer.ok) return { success: false, message: plainServerText(answer.message) }
  // A good HTTP status is not enough: the body has to say `success: true`. An empty body, or `{
  // success: false }` without a message, ends in `texts.failed`.
  if (answer.data?.success !== true) {
    return { success: false, message: plainServerText(String(answer.data?.message || texts.failed)) }
  }
  // The caller names the fields that this route answers.
  return answer.data as { success: true } & T
}

/**
 * For example, 'Branch creation' gives 'Branch creation requires internet connection. Please check
 * your connection.'
 */
const needsConnection = (work: string, failed: string) => ({
  offline: `${work} requires internet connection. Please check your connection.`,
  failed,
})
const sharing = (failed: string) => ({ offline: 'Branch sharing requires an internet connection.', failed })

/**
 * The record enters the list first, so readers can have it while the refresh is still running. The
 * refresh then also marks a fetch already under way as outdated. A reply without an id gives null,
 * but the refresh still happens because the write itself went through.
 */
async function takeBusiness(raw: RawRecord | undefined): Promise<Business | null> {
  const business = raw?.id ? toBusiness(raw) : null
  if (business) await remember('businesses', business)
  await refreshAfterChange()
  return business
}

/**
 * Follows the same order as for a business: remember, then refresh. `refreshAfterChange` does not
 * wait for the new list, so the caller is not held up by it.
 */
async function takeBranch(raw: RawRecord | undefined): Promise<Branch | null> {
  const branch = raw?.id ? toBranch(raw) : null
  if (branch) await remember('branches', branch)
  await refreshAfterChange()
  return branch
}

/** Businesses and branches: readable offline, changed only with the server. Failures are sentences for the screen. */
export const businessBranchService = {
  // Has no failure case: with nothing in the shared list and nothing on the device the array is
  // simply empty. The shared list is copied, so a caller that sorts or extends the result does not
  // alter it.
  async getBusinesses(): Promise<{ success: true; businesses: Business[] }> {
    const { businesses } = await freshList()
    return {
      success: true,
      businesses: businesses.length ? [...businesses] : (await localOpenList()).businesses,
    }
  },

  async getBranches(businessId: number): Promise<Outcome<{ branches: Branch[] }>> {
    // `Number` lets an id that arrives as text match as well, since the comparison is strict.
    const isOfBusiness = (branch: Branch) => branch.business_id === Number(businessId)
    const list = await freshList()
    // `remember` can add a business to a list that was never fetched, so `fetchedAt` is checked
    // too. Once both hold, no branches is a true answer and not a reason to look further.
    if (list.fetchedAt && list.businesses.some(({ id }) => id === Number(businessId))) {
      return { success: true, branches: list.branches.filter(isOfBusiness) }
    }
    const branches = (await localOpenList()).branches.filter(isOfBusiness)
    // Online, finding nothing at all is reported as a failure that can be retried. Offline, the
    // empty array is returned as a success.
    if (!branches.length && navigator.onLine) {
      return { success: false, message: 'Could not load branches for this business. Please retry.' }
    }
    return { success: true, branches }
  },

  async getBusiness(businessId: number): Promise<Outcome<{ data: Business }>> {
    const isWanted = ({ id }: Business) => id === Number(businessId)
    // The rows on the device are read only when the shared list does not have the business.
    const business = (await freshList()).businesses.find(isWanted) ?? (await localBusinesses()).find(isWanted)
    if (business) return { success: true, data: business }
    // A business known only by a branch that was shared from it.
    const branch = (await localBranches()).find(({ business_id }) => business_id === Number(businessId))
    if (!branch) return { success: false, message: 'Business not found' }
    // `name` is cleared so that a name of the branch is not taken for that of the business. The
    // result uses the branch's `business_name` if it has one, else for id 7 'Business 7'.
    return { success: true, data: toBusiness({ ...branch, id: businessId, name: null }) }
  },

  /** `full` asks the server for every detail of the branch and falls back to what is known. */
  async getBranch(branchId: number, { full = false } = {}): Promise<Outcome<{ data: Branch }>> {
    if (full && navigator.onLine) {
      const answer = await callServer<{ data?: RawRecord }>(`${PATH}/branches/${branchId}`)
      // The outer `data` is the body of the reply and the inner one the record. Without an id in
      // it the method goes on to the known branches below.
      if (answer.ok && answer.data?.data?.id) {
        const data = toBranch(answer.data.data)
        // Merged over the listed branch, so later reads get these details too until the list is
        // next fetched.
        await remember('branches', data)
        return { success: true, data }
      }
    }
    const isWanted = ({ id }: Branch) => id === Number(branchId)
    const branch = (await freshList()).branches.find(isWanted) ?? (await localBranches()).find(isWanted)
    return branch ? { success: true, data: branch } : { success: false, message: 'Branch not found locally' }
  },

  async createBusiness(
    fields: BusinessFields & { onboarding?: boolean },
  ): Promise<
    Outcome<{ message: string; data: Business | null; branch_id: number | null; resumed: boolean }>
  > {
    const texts = needsConnection('Business creation', 'Failed to create business')
    const reply = await change<{ data?: RawRecord; branch_id?: number; resumed?: boolean }>(
      'POST',
      '/businesses',
      texts,
      fields,
    )
    if (!reply.success) return reply
    const data = await takeBusiness(reply.data)
    // Sent after the list has taken the business in, so that a listener which reads the list finds
    // it there.
    emitAppEvent('userBranchChanged')
    // `branch_id` is taken from the top of the reply, else from the record. If both lack it,
    // `Number` gives NaN, which `|| null` turns into null.
    return {
      success: true,
      message: reply.message || 'Business created successfully',
      data,
      branch_id: Number(reply.branch_id ?? reply.data?.branch_id) || null,
      resumed: reply.resumed === true,
    }
  },

  async updateBusiness(
    businessId: number,
    fields: BusinessFields,
  ): Promise<Outcome<{ message: string; data: Business | null }>> {
    const texts = needsConnection('Business update', 'Failed to update business')
    const reply = await change<{ data?: RawRecord }>('PUT', `/businesses/${businessId}`, texts, fields)
    if (!reply.success) return reply
    const message = reply.message || 'Business updated successfully'
    return { success: true, message, data: await takeBusiness(reply.data) }
  },

  async createBranch(
    businessId: number,
    fields: BranchFields,
  ): Promise<Outcome<{ message: string; data: Branch | null }>> {
    const texts = needsConnection('Branch creation', 'Failed to create branch')
    // `business_id` comes last, so it wins over one that slipped in with `fields`.
    const body = { ...fields, business_id: businessId }
    const reply = await change<{ data?: RawRecord }>('POST', '/branches', texts, body)
    if (!reply.success) return reply
    const message = reply.message || 'Branch created successfully'
    return { success: true, message, data: await takeBranch(reply.data) }
  },

  async updateBranch(
    branchId: number,
    fields: BranchFields,
  ): Promise<Outcome<{ message: string; data: Branch | null }>> {
    const texts = needsConnection('Branch update', 'Failed to update branch')
    const reply = await change<{ data?: RawRecord }>('PUT', `/branches/${branchId}`, texts, fields)
    if (!reply.success) return reply
    const message = reply.message || 'Branch updated successfully'
    return { success: true, message, data: await takeBranch(reply.data) }
  },

  async deleteBranch(branchId: number): Promise<Outcome<{ message: string }>> {
    const texts = needsConnection('Branch deletion', 'Failed to delete branch')
    const reply = await change('DELETE', `/branches/${branchId}`, texts)
    if (!reply.success) return reply
    // Taken out before the refresh begins, so that readers no longer get the branch from the list
    // meanwhile. `Number` is needed because the list compares ids strictly.
    await forgetBranch(Number(branchId))
    await refreshAfterChange()
    return { success: true, message: reply.message || 'Branch deleted successfully' }
  },

  async getBranchAccess(branchId: number): Promise<
    Outcome<{
      branch_id: number
      business_id: number
      branch_name: string
      users: BranchAccessUser[]
    }>
  > {
    // Although it only reads, this goes through `change`: there is no copy on the device to fall
    // back on, so offline it fails with the sharing message.
    const reply = await change<{
      branch_id: number
      business_id: number
      branch_name: string
      users?: BranchAccessUser[]
    }>('GET', `/branches/${branchId}/access`, sharing('Failed to load branch access'))
    // A reply without `users` gives an empty array, so callers can loop over it unchecked.
    return reply.success ? { ...reply, users: reply.users ?? [] } : reply
  },

  /** `userIds` is the whole wanted set, not a change to it. */
  async updateBranchAccess(
    branchId: number,
    userIds: number[],
  ): Promise<Outcome<{ message: string; updated: unknown }>> {
    const texts = sharing('Failed to update branch sharing')
    const reply = await change<{ updated?: unknown }>('PUT', `/branches/${branchId}/access`, texts, {
      user_ids: userIds,
    })
    // Unlike the writes to a branch itself, sharing does not touch the shared list.
    if (!reply.success) return reply
    return { success: true, message: reply.message || 'Branch sharing updated', updated: reply.updated }
  },

  async inviteBranchAccess(
    branchId: number,
    query: string,
    role = 'staff',
  ): Promise<Outcome<{ message: string; action: unknown; user: InvitedUser | null }>> {
    // The role is narrowed to two values: 'Admin' is sent as 'admin', while anything else, such as
    // 'cashier', is sent as 'staff'.
    const reply = await change<{ action?: unknown; user?: InvitedUser }>(
      'POST',
      `/branches/${branchId}/access/invite`,
      sharing('Failed to share with that user'),
      { query: query.trim(), role: role.toLowerCase() === 'admin' ? 'admin' : 'staff' },
    )
    if (!reply.success) return reply
    const message = reply.message || 'Branch shared'
    return { success: true, message, action: reply.action, user: reply.user ?? null }
  },
}
