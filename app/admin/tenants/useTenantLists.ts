/*
 * Loads the businesses and branches of the tenants for a component and keeps them in its state,
 * together with a loading flag and an error text. The hook starts the load on mount and hands out
 * the same function as `reload`. Both requests are read as one result, so an error thrown for
 * either leaves both lists empty.
 */
import { useCallback, useEffect, useState } from 'react'
import type { TenantBranch, TenantBusiness } from '../../../common/console/tenants'
import { Refusal } from '../../../common/refusal'
import type { ServerAnswer } from '../../foundation/api'
import { askPatiently, dataOf, messageOf } from './askPatiently'

export const TENANTS = '/api/v1/admin/tenants'

interface TenantLists {
  businesses: TenantBusiness[]
  branches: TenantBranch[]
}

const NONE: TenantLists = { businesses: [], branches: [] }

async function loadTenantLists(): Promise<TenantLists> {
  const [businesses, branches] = await Promise.all([
    askPatiently<Partial<TenantLists>>(`${TENANTS}/businesses`),
    askPatiently<Partial<TenantLists>>(`${TENANTS}/branches`),
  ])
  if (businesses.status === 403 || branches.status === 403) throw new Refusal('Super admin access required')
  const read = (answer: ServerAnswer<Partial<TenantLists>>, name: string) => {
    if (answer.failure === 'refused') throw new Refusal(`${name} HTTP ${answer.status}`)
    return { ...NONE, ...dataOf(answer) }
  }
  return {
    businesses: read(businesses, 'Businesses').businesses,
    branches: read(branches, 'Branches').branches,
  }
}

export function useTenantLists() {
  const [state, setState] = useState({ ...NONE, isLoading: true, error: '' })
  const reload = useCallback(async () => {
    // The former lists stay in place while the new ones are on their way.
    setState(former => ({ ...former, isLoading: true, error: '' }))
    const loaded = await loadTenantLists().catch(error => ({
      ...NONE,
      error: messageOf(error, 'Failed to load'),
    }))
    // The empty error comes first, so that one from the `catch` replaces it.
    setState({ error: '', ...loaded, isLoading: false })
  }, [])
  useEffect(() => void reload(), [reload])
  return { ...state, reload }
}
