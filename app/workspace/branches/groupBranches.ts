import type { Branch, Business } from '../../auth/types'

interface BranchGroup {
  id: number
  /** Empty while there is only one business. */
  name: string
  branches: Branch[]
}

/** The branches by business. With `onlyBusiness` the others are left out, as long as that one has branches. */
export function groupBranches(
  businesses: Business[],
  branches: Branch[],
  onlyBusiness: number | null,
): { groups: BranchGroup[]; isCut: boolean } {
  const ids = [...new Set(branches.map(branch => Number(branch.business_id)))]
  const groups = ids.map(id => ({
    id,
    name: ids.length > 1 ? (businesses.find(item => item.id === id)?.business_name ?? `Business ${id}`) : '',
    branches: branches.filter(branch => Number(branch.business_id) === id),
  }))
  const own = groups.filter(group => group.id === onlyBusiness)
  const isCut = own.length > 0 && groups.length > 1
  return { groups: isCut ? own : groups, isCut }
}
