/*
 * Holds a branch's latest item code, starting from the remembered one and replacing it when the
 * server answers. An assigned code or a return to the window makes it look again.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useAuth } from '../../../auth/session'
import { getCachedLatestItemCode, setServerLatestItemCode } from '../../../data/products/itemCodeMemory'
import { onAppEvent } from '../../../foundation/events'
import { useServer } from '../../../foundation/reading/useServer'

interface Counter {
  business_id: number
  branch_id: number
  latest_item_code: string | null
}

/** The highest item code of the branch: the remembered one at once, then the server's. For one branch only. */
export function useLatestItemCode(): string | null {
  const { business_id, branch_id } = useAuth().user ?? {}
  // Without both ids nothing is read from memory and no request has an address.
  const isPlaced = Boolean(business_id && branch_id)
  const [code, setCode] = useState(() => (isPlaced ? getCachedLatestItemCode(business_id, branch_id) : null))
  const { data, reload } = useServer<Counter>(
    isPlaced ? `/api/v1/products/item-code-counter?business_id=${business_id}&branch_id=${branch_id}` : null,
  )
  useEffect(() => {
    // An answer for another branch must not be stored under this one.
    if (data && data.business_id === business_id && data.branch_id === branch_id)
      setCode(setServerLatestItemCode(data.latest_item_code, business_id, branch_id))
  }, [data, business_id, branch_id])

  // Sees the ids of the latest render, so the listeners below are attached only once.
  const askAgain = useEffectEvent(() => {
    if (isPlaced) setCode(getCachedLatestItemCode(business_id, branch_id))
    // A hidden page takes the remembered code but spares the request.
    if (!document.hidden) reload()
  })
  useEffect(() => {
    const ask = () => askAgain()
    const stop = onAppEvent('itemCodeAssigned', ask)
    window.addEventListener('focus', ask)
    return () => {
      stop()
      window.removeEventListener('focus', ask)
    }
  }, [])
  return code
}
