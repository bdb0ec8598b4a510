import { useEffect, useState } from 'react'
import { getCachedBusinessTimeZone, setCachedBusinessTimeZone } from '../../common/time/time'
import { toBusiness } from '../auth/businessRecords'
import type { SessionUser } from '../auth/types'
import { makePk } from '../storage/database/schema'
import { followStored } from '../storage/live/followStored'
import { getById } from '../storage/reads/queries'

/** A local database that does not answer must not keep the screen away that says so. */
const PATIENCE_MS = 2_000

/**
 * Cuts days and shows times in the zone of the stored business, also offline and when another device changes it.
 * False until it was looked up for the first time: the first screen must not show another zone's day.
 */
export function useBusinessTimeZone(user: Pick<SessionUser, 'business_id'> | null): boolean {
  const isSignedIn = user !== null
  const businessId = user?.business_id
  // Kept as state so that the screens are drawn again with a new one.
  const [zone, setZone] = useState<string | null>(null)
  useEffect(() => {
    if (!isSignedIn) return
    let isCurrent = true
    const goOn = () => setZone(getCachedBusinessTimeZone())
    // Whoever sets up his first business chooses the zone there, and his form must not vanish meanwhile.
    if (!businessId) return goOn()
    const patience = setTimeout(goOn, PATIENCE_MS)
    const read = async () => {
      const row = await getById('tables', makePk('businesses', businessId)).catch(() => null)
      if (!isCurrent) return
      if (row) setCachedBusinessTimeZone(toBusiness(row))
      goOn()
    }
    void read()
    const stop = followStored(['businesses'], read)
    return () => {
      isCurrent = false
      clearTimeout(patience)
      stop()
    }
  }, [isSignedIn, businessId])
  return !isSignedIn || zone !== null
}
