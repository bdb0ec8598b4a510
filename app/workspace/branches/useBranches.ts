import { useEffect, useState } from 'react'
import { freshList, localOpenList, refreshIfBranchIsGone, refreshList } from '../../auth/businessList'
import type { Branch, Business, SessionUser } from '../../auth/types'
import { onAppEvent } from '../../foundation/events'
import { followStored } from '../../storage/live/followStored'

interface BranchList {
  businesses: Business[]
  branches: Branch[]
  isLoading: boolean
}

/** The branches that a person can work in: at once those that the device knows, then those of the server. */
export function useBranches({ id, business_id, branch_id }: SessionUser): BranchList {
  const [list, setList] = useState<BranchList>({ businesses: [], branches: [], isLoading: true })

  useEffect(() => {
    // Another person or branch starts anew, and what was asked for the former one is dropped.
    let load = 0
    async function show() {
      const own = ++load
      const take = (read: Pick<BranchList, 'businesses' | 'branches'>, isLoading = false) => {
        // An empty answer says nothing about branches that are known.
        if (own !== load) return
        setList(known => (read.branches.length ? { ...read, isLoading } : { ...known, isLoading }))
      }
      const local = await localOpenList()
      take(local, !local.branches.length)
      await refreshIfBranchIsGone()
      take(await freshList())
    }
    const reload = () =>
      void show().catch(error => {
        console.warn('Branch selector: Could not load branches:', error)
        setList(known => ({ ...known, isLoading: false }))
      })
    reload()
    const stopHearing = onAppEvent('userBranchChanged', reload)
    const stopFollowing = followStored(['branches'], async () => {
      if ((await refreshIfBranchIsGone()) && load > 0) reload()
    })
    // Somebody may have opened another branch to this person, or closed one.
    const stopFollowingRights = followStored(['business_users'], async () => {
      if ((await refreshList()) && load > 0) reload()
    })
    return () => {
      load = -1
      stopFollowingRights()
      stopFollowing()
      stopHearing()
    }
  }, [id, business_id, branch_id])

  return list
}
