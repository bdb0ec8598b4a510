import { branchScopeId } from '../../auth/scope'

/** Whose data a device follows: each person, business and branch has a position of its own. */
export interface StreamUser {
  id?: number | string | null
  business_id?: number | string | null
  branch_id?: number | string | null
}

/** The entries of the `meta` store in which the state of one scope lies. */
export function v3Keys(user: StreamUser) {
  const person = String(user.id ?? 'anon')
  const scope = businessScopeKey(user)
  const key = (name: string) => `syncv3:${person}:biz:${scope}:${name}`
  return {
    initialDone: key('initial_done'),
    finishedAt: key('initial_finished_at'),
    snapWm: key('snap_wm'),
    changesWm: key('changes_wm'),
    changesCursorId: key('changes_cursor_id'),
    epoch: key('epoch'),
    streamVer: key('stream_ver'),
    /** When this device last heard of the server's data. */
    lastPullAt: `sync:${person}:biz:${scope}:last_pull_at`,
  }
}

export function businessScopeKey(user: StreamUser): string {
  if (user.business_id == null || user.business_id === '') return 'x'
  const branchId = branchScopeId(user)
  return branchId === null ? String(user.business_id) : `${user.business_id}:br:${branchId}`
}

const fileScope = ({ id, business_id, branch_id }: StreamUser) =>
  `${id}:${business_id}:${branchScopeId({ branch_id }) ?? 'all'}`

/** What has been loaded of a first download. */
export const stageCacheKey = (user: StreamUser) => `syncv3:stages:${fileScope(user)}`
/** Changes that were received and wait to be applied. */
export const queueKey = (user: StreamUser) => `syncv3:changes-file:${fileScope(user)}:queue`
