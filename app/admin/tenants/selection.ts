/*
 * Defines the selection that the tenant tools share, with helpers that filter it or change it
 * through its callbacks.
 */
import type { TenantBranch, TenantBusiness } from '../../../common/console/tenants'

/** What the panel hands to each of its tools, which keep no selection of their own. */
export interface TenantSelection {
  businesses: TenantBusiness[]
  branches: TenantBranch[]
  selectedBusiness: TenantBusiness | null
  selectedBranch: TenantBranch | null
  onSelectBusiness: (business: TenantBusiness) => void
  onSelectBranch: (branch: TenantBranch) => void
}

/**
 * Without a selected business no branch matches, so the result is empty.
 */
export const branchesOf = ({ branches, selectedBusiness }: TenantSelection) =>
  branches.filter(branch => branch.business_id === selectedBusiness?.id)

/**
 * An id that is not in the list, for instance before it has loaded, leaves the selection
 * unchanged.
 */
export function selectBusinessById({ businesses, onSelectBusiness }: TenantSelection, id: number): void {
  const business = businesses.find(one => one.id === id)
  if (business) onSelectBusiness(business)
}

export function selectBranchById({ branches, onSelectBranch }: TenantSelection, id: number): void {
  const branch = branches.find(one => one.id === id)
  if (branch) onSelectBranch(branch)
}
