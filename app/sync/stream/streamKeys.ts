import { branchScopeId } from '../../auth/scope'

/** Whose data a device follows: each person, business and branch has a position of its own. */
export interface StreamUser {
  id?: number | string | null
  business_id?: number | string | null
  branch_id?: number | string | null
}

/** The entries of the `meta` store in which the state of one scope lies. */
export type V3Keys = ReturnType<typeof buildV3KeySet>

export function buildV3KeySet(userPart: string, scopeKey: string) {
  const key = (name: string) => `syncv3:${userPart}:biz:${scopeKey}:${name}`
  return {
    initialDone: key('initial_done'),
    finishedAt: key('initial_finished_at'),
    snapWm: key('snap_wm'),
    changesWm: key('changes_wm'),
    changesCursorId: key('changes_cursor_id'),
    pendingChanges: key('pending_changes'),
    changesWmHistory: key('changes_wm_history'),
    epoch: key('epoch'),
    sessionId: key('session_id'),
    streamVer: key('stream_ver'),
  }
}

export function v3Keys(user: StreamUser): V3Keys {
  return buildV3KeySet(String(user.id ?? 'anon'), businessScopeKey(user))
}

/** The state of the whole business, from before each branch had its own. */
export function legacyV3Keys(user: StreamUser): V3Keys {
  return buildV3KeySet(String(user.id ?? 'anon'), businessScopeKey({ ...user, branch_id: null }))
}

export function businessScopeKey(user: StreamUser): string {
  if (user.business_id == null || user.business_id === '') return 'x'
  const branchId = branchScopeId(user)
  return branchId === null ? String(user.business_id) : `${user.business_id}:br:${branchId}`
}
