import { useEffect, useState } from 'react'
import type { MetaOAuthAssets } from '../../../../common/social/answers'
import { useTask } from '../../../ui/form/useTask'
import { fetchMetaOAuthAssets } from '../metaService'

export interface AssetChoice extends MetaOAuthAssets {
  token: string
  /** For which the sign-in was begun; the person may work in another by now. */
  businessId: number
}

export const isSignInReturn = () => new URLSearchParams(location.search).has('meta_oauth')

function tidyAddress(): void {
  const address = new URL(location.href)
  for (const key of ['meta_oauth', 'assets', 'business_id', 'detail']) address.searchParams.delete(key)
  history.replaceState(history.state, '', address)
}

/** What the sign-in at Facebook has brought back in the address. The page holds it: no change of tab loses it. */
export function useSignInReturn(businessId: number) {
  const [choice, setChoice] = useState<AssetChoice | null>(null)
  const { run, fault, setFault } = useTask()

  useEffect(() => {
    if (!isSignInReturn()) return
    const query = new URLSearchParams(location.search)
    const token = query.get('assets')
    const ofBusiness = Number(query.get('business_id')) || businessId
    void run(async () => {
      if (query.get('meta_oauth') === 'error') setFault(query.get('detail') || 'Meta connection failed')
      if (query.get('meta_oauth') === 'ok' && token)
        setChoice({ ...(await fetchMetaOAuthAssets(token, ofBusiness)), token, businessId: ofBusiness })
    }, 'Could not load Meta assets').then(tidyAddress)
  }, [businessId])

  function end() {
    setChoice(null)
    setFault('')
  }
  return { choice, fault, end }
}
