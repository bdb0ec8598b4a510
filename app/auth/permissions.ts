import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Kind } from '../../common/records/kinds'
import { type Action, hasPermission, isFullRole, type Module } from '../../common/staff/permissions'
import { isOffered, type WriteAction } from '../../common/staff/rights'
import { onAppEvent } from '../foundation/events'
import { followStored } from '../storage/live/followStored'
import { hasUnsavedWork } from '../ui/layers/unsavedWork'
import { NO_RIGHTS, type Rights, readRights } from './rights'

const RETRY_IN_MS = 1000

/** "owner", "admin" and others, in lower case; null without a role in the present business. */
export async function getCurrentUserRole(): Promise<string | null> {
  return (await readRights()).role
}

const store = createStore<{ rights: Rights | null }>(() => ({ rights: null }))
let newestRead = 0

/** The former rights stay on the screen until the new ones are known, so that nothing disappears for a moment. */
async function refresh(): Promise<void> {
  const read = ++newestRead
  const rights = await readRights().catch(error => {
    console.error('Failed to load permissions:', error)
    return null
  })
  if (read !== newestRead) return
  if (rights) store.setState({ rights })
  // One failed read must not leave even the owner without any right.
  else setTimeout(() => read === newestRead && refresh(), RETRY_IN_MS)
}

function start(): void {
  if (newestRead) return
  void refresh()
  onAppEvent('userBranchChanged', refresh)
  // After a session that the server has ended, the next person signs in without a reload.
  onAppEvent('sessionStarted', refresh)
  followStored(['business_users', 'user_permissions'], refresh)
  onAppEvent('sessionEnded', () => {
    newestRead++
    // Without rights, the screens would drop what was typed into them.
    if (!hasUnsavedWork()) store.setState({ rights: null })
  })
}

/** The rights of the signed-in person for a screen. "No" is final only when `loading` is false. */
export function usePermissions() {
  useEffect(start, [])
  const { rights } = useStore(store)
  const { role, grants, areComing, runsABusiness = false } = rights ?? NO_RIGHTS
  return {
    loading: rights === null || areComing === true,
    userRole: role,
    isOwnerOrAdmin: isFullRole(role),
    canEnablePush: isFullRole(role) || runsABusiness,
    hasPermission: <M extends Module>(module: M, action: Action<M>): boolean =>
      role !== null && hasPermission(role, grants, module, action),
    /** For the buttons of a kind's own screen: `may('suppliers', 'update')`. The server goes by the same table. */
    may: (kind: Kind, action: WriteAction): boolean =>
      role !== null && isOffered({ role, grants }, kind, action),
  }
}
