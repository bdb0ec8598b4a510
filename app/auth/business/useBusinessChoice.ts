import { useEffect, useState } from 'react'
import { businessBranchService } from '../businesses'
import type { Branch, Business } from '../types'

interface Shown {
  /** Of which business the rest tells. */
  id: number | null
  businesses: Business[]
  business: Business | null
  businessFault: string
  branches: Branch[]
  branchesFault: string
}

/** The businesses of the user and one of them with its branches, as far as this device can know them. */
export function useBusinessChoice(ownId: number | null) {
  const [chosen, setChosen] = useState({ id: ownId, version: 0 })
  const [shown, setShown] = useState<Shown | null>(null)

  useEffect(() => setChosen(({ version }) => ({ id: ownId, version: version + 1 })), [ownId])

  useEffect(() => {
    // What arrives after the next choice is dropped.
    let isCurrent = true
    readShown(chosen.id)
      .catch(error => ({
        id: chosen.id,
        businesses: [],
        business: null,
        businessFault: (error instanceof Error && error.message) || 'Failed to load data',
        branches: [],
        branchesFault: '',
      }))
      .then(next => isCurrent && setShown(next))
    return () => {
      isCurrent = false
    }
  }, [chosen])

  const selectedId = chosen.id ?? shown?.id ?? null
  const isKnown = shown?.id === selectedId
  return {
    /** Null until they are read for the first time. */
    businesses: shown?.businesses ?? null,
    selectedId,
    business: isKnown ? (shown?.business ?? null) : null,
    businessFault: isKnown ? (shown?.businessFault ?? '') : '',
    /** Null while they are on their way. */
    branches: isKnown ? (shown?.branches ?? null) : null,
    branchesFault: isKnown ? (shown?.branchesFault ?? '') : '',
    select: (id: number | null) => setChosen(({ version }) => ({ id, version: version + 1 })),
    reload: () => setChosen(({ id, version }) => ({ id, version: version + 1 })),
  }
}

async function readShown(wantedId: number | null): Promise<Shown> {
  const { businesses } = await businessBranchService.getBusinesses()
  const id = wantedId ?? businesses[0]?.id ?? null
  const nothing = { id, businesses, business: null, businessFault: '', branches: [], branchesFault: '' }
  if (id === null) return nothing
  const [business, branches] = await Promise.all([
    businessBranchService.getBusiness(id),
    businessBranchService.getBranches(id),
  ])
  return {
    ...nothing,
    ...(business.success ? { business: business.data } : { businessFault: business.message }),
    ...(branches.success ? { branches: branches.branches } : { branchesFault: branches.message }),
  }
}
